// What a quick reply quotes of a mail: the same as a window would.

import {el} from '../common/dom.js';

<!--#include common/quoting.js-->

const LONGEST_WAIT = 5000; // milliseconds for the module, which answers at once

// As in a window, but without its pictures, so that their sender doesn't learn of the answer.
const START = `<!DOCTYPE html><meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'"><style>
    html { color-scheme: light; }
    body { margin: 0; color: #000; font: 14px/1.5 Arial, sans-serif; overflow-wrap: break-word; }
    </style><body>`;

// Undefined when it took too long.
function settled(html) {
    const frame = el('iframe', {sandbox: 'allow-same-origin', style: 'position: fixed; width: 100%; height: 100%; border: none; visibility: hidden'});
    document.body.append(frame);
    try {
        const page = frame.contentDocument;
        page.write(START);
        page.close();
        const {body} = page;
        body.innerHTML = html;
        flattenGrids(body);
        return Quoting.settle(body) ? body.innerHTML : undefined;
    } finally {
        frame.remove();
    }
}

// `asked` brings the mail's text. Undefined for one that is quoted as it is stored, and empty where others might read something else
// than the person has.
export async function quoteOf(asked) {
    const impatience = new Promise(over => setTimeout(over, LONGEST_WAIT));
    const answer = await Promise.race([asked, impatience]);
    if (answer && !/class="zorvan-mail|\t/.test(answer.text))
        return undefined;
    try {
        return answer && settled(answer.text) || '';
    } catch (error) { // whatever the mail is like, the answer goes out
        reportError(error);
        return '';
    }
}
