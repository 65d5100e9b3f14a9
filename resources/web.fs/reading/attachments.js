import {command} from '../common/bridge.js';
import {button, el, Part} from '../common/dom.js';
import {CLOUD_FILE, fileTile} from '../common/files.js';
import {destinationOf} from '../common/links.js';
import {text} from '../common/texts.js';

// The window takes the key for copying and tells the page, which then finds the file that has the focus.
addEventListener('copy', event => {
    const {fileId} = document.activeElement.closest('.file') ?? {};
    if (fileId) {
        event.preventDefault();
        command('copyattachment', {ids: fileId});
    }
}, true);

function tile({fileId, fileName, fileSizeStr, fileType, address}) {
    const isCloud = fileType === CLOUD_FILE;
    const element = fileTile({
        name: fileName,
        size: fileSizeStr,
        isCloud,
        open: () => command('open', {id: fileId}),
        showMenu: () => command('download', {id: fileId, type: isCloud ? 'cloud' : 'file'}),
    });
    if (isCloud) // it is a link, and its name the sender's
        return Object.assign(element, {title: destinationOf(address)});
    // Only the module can give the desktop a real file.
    return Object.assign(element, {
        fileId,
        draggable: true,
        ondragstart: event => {
            event.preventDefault();
            command('dragattachment', {ids: fileId});
        },
    });
}

// The files of one mail. Hundreds may arrive one after the other, so each draws only its own tile anew.
export class Attachments {
    #about = new Part('.about', (count, stored) => [
        text('attachments', count),
        stored.length > 1 && button('link', () => command('download', {id: stored.join(','), type: 'file'}), text('saveAll')),
    ]);
    #tiles = el('.tiles');
    #drawn = []; // what each tile shows
    element = el('.attachments', {}, this.#about.element, this.#tiles);

    show(files) {
        this.element.hidden = files.length === 0;
        this.#about.show(files.length, files.filter(file => file.fileType !== CLOUD_FILE).map(file => file.fileId));
        const drawn = files.map(file => JSON.stringify(file)), former = [...this.#tiles.children];
        files.forEach((file, index) => {
            if (index >= former.length)
                this.#tiles.append(tile(file));
            else if (drawn[index] !== this.#drawn[index])
                former[index].replaceWith(tile(file));
        });
        former.slice(files.length).forEach(element => element.remove());
        this.#drawn = drawn;
    }
}
