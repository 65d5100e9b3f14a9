import {button, el, icon, iconButton, once} from './dom.js';
import {text} from './texts.js';

export const CLOUD_FILE = 2;

const kinds = [
    [/\.pdf$/i, 'icon_document', 'red'],
    [/\.(docx?|odt|rtf|txt|md|pp[st]x?|odp|xml)$/i, 'icon_document', 'accent'],
    [/\.(xlsx?|ods|csv)$/i, 'icon_table_file', 'green'],
    [/\.(jpe?g|png|gif|bmp|tiff?|ico|webp|heic|svg)$/i, 'icon_picture_file', 'green'],
    [/\.(zip|rar|tar|iso|7z|bz2|gz|gzip|xz)$/i, 'icon_packed_file', 'icon'],
    [/\.(mp[34g]|mpeg|wav|ogg|flac|wm[av]|avi|mkv|mov|webm|flv)$/i, 'icon_media_file', 'accent'],
    [/\.(exe|dll|msi|deb|sh)$/i, 'icon_program_file', 'icon'],
    [/(?:)/, 'icon_file', 'icon'],
];

// Marks that turn the writing around could make "gnp.exe" read as a picture.
const plainName = name => name.replace(/[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '');

// Of a long name the ending stays in sight, as it says what the file is.
function nameLabel(name) {
    const [, start, ending = ''] = /^(.*?)(\.[^.]{1,10})?$/s.exec(name);
    return el('span.name', {}, el('span', {}, start), ending);
}

export function fileTile({name, size, isCloud, open, showMenu}) {
    const [, picture, color] = isCloud ? [, 'icon_cloud', 'accent'] : kinds.find(([pattern]) => pattern.test(name));
    const kind = el('span.kind', {}, icon(picture));
    kind.style.color = `var(--${color})`;
    const label = el('span.label', {}, nameLabel(plainName(name)), el('span.size', {}, size));
    return el('.file', {title: plainName(name), oncontextmenu: event => (event.preventDefault(), showMenu())},
              button('open', once(open), kind, label), iconButton('icon_more', text('more'), showMenu));
}
