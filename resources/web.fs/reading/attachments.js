import {command} from '../common/bridge.js';
import {button, el} from '../common/dom.js';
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
});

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

// The files of one mail.
export function drawAttachments(files) {
    const stored = files.filter(file => file.fileType !== CLOUD_FILE).map(file => file.fileId);
    const saveAll = () => command('download', {id: stored.join(','), type: 'file'});
    return files.length > 0 && [
        el('.about', {}, text('attachments', files.length), stored.length > 1 && button('link', saveAll, text('saveAll'))),
        el('.tiles', {}, files.map(tile)),
    ];
}
