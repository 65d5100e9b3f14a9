// The way to the mail module.

let lastRequest = 0;

// Some requests are never answered, so nothing that must happen may wait for one.
export const request = (type, values = {}) => new Promise(answered => callNative(
    JSON.stringify({type, requestId: String(++lastRequest), ...values}), text => answered(JSON.parse(text))));

export const post = values => callNative(JSON.stringify(values));

let account = '';

// Whose mails the page shows. The view may have turned to another account before it hears of a click, and the ids
// would mean other mails.
export const speakFor = address => { account = address; };

// An "&" in a value would begin the next. Of "%" and "&" alone, one meeting's id could be read as another's.
export const command = (name, values = {}) => callNative(
    Object.entries({cmd: name, ...values, ...account && {account}})
        .map(([key, value]) => `${key}=${String(value).replaceAll('%', '%25').replaceAll('&', '%26')}`).join('&'));

// Tells the module and the script plug-ins which page this is.
export function announce(page) {
    post({event: 'page_init', page});
    window.zorvanPlugin?.start(page);
}

// What the module calls in every page; a page adds its own.
window.nativeBridge = {copyImgAtCursor: () => callNative.copyClickedImage()};
