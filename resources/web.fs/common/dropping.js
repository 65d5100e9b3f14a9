// No page takes files. The engine would accept them nevertheless, and they would vanish without a word.

function refuse(event) {
    if (!event.dataTransfer.types.includes('Files'))
        return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
}

export function refuseFiles(place) {
    for (const type of ['dragenter', 'dragover'])
        place.addEventListener(type, refuse);
}

refuseFiles(window);
