// The pictures within a mail.

const LARGEST_ASIDE = 60_000_000; // pixels that the engine unpacks beside the drawing

export const pixelsOf = ({naturalWidth, naturalHeight}) => naturalWidth * naturalHeight;

export const holdsUpDrawing = picture => pixelsOf(picture) > LARGEST_ASIDE;

// Those of the web wait until the text has been drawn. Large ones are unpacked beside the drawing, or the next mail would
// wait for them, too.
export function startPictures(body, owner) {
    const start = (selector, ending) => {
        for (const picture of body.querySelectorAll(selector)) {
            picture.decoding = 'async';
            picture.src = picture.dataset.src + ending;
            delete picture.dataset.src;
        }
    };
    start('img[data-src^="cid:"]', `#${encodeURIComponent(owner)}`);
    start('img[data-src^="data:"]', '');
    requestAnimationFrame(() => setTimeout(() => start('img[data-src]', '')));
}

// The key of a mail's part, from its address.
function partOf(address) {
    try {
        return decodeURIComponent(address.slice('cid:'.length).split('#')[0]);
    } catch { // no address of a part
        return undefined;
    }
}

// A new address makes the browser ask again for what it had not got.
export function reloadPictures(body, cid) {
    const shows = address => partOf(address) === cid;
    for (const picture of body.querySelectorAll('img[src^="cid:"]'))
        if (!picture.naturalWidth && shows(picture.getAttribute('src')))
            picture.src = `${picture.getAttribute('src')}.`;
    for (const element of body.querySelectorAll('[background^="cid:"]'))
        if (shows(element.getAttribute('background')))
            element.setAttribute('background', `${element.getAttribute('background')}#`);
    for (const {style} of body.querySelectorAll('[style*="cid:"]'))
        style.backgroundImage = style.backgroundImage.replace(/(?<=")cid:[^"]*/g, address => shows(address) ? `${address}#` : address);
}
