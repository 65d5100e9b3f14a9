// What a mail's own styles do, as far as its text tells.

import {isPlainText} from './plaintext.js';

export {marginOf};

<!--#include common/margin.js-->

export const hasOwnColors = html => !isPlainText(html) && /[\s;"{](?:(?:-webkit-text-fill-)?color|bgcolor|background(?:-color|-image)?)\s*[:=]/i.test(html);

// Whether a sheet asks which child an element is, or which one it follows. It would hide other words where the mail is quoted,
// as the pane alone has elements of its own in there.
export const countsElements = root => /:(first|last|nth|only)|\+/.test(root.querySelector('style')?.textContent);

// What its sheet asks of the page that it is shown on: its width, whether it is paper, and so on. A font's name may read like that.
const conditionsIn = html => [...new Set([...html.slice(html.lastIndexOf('<style>')).matchAll(/"[^"]*"|@media ((?:"[^"]*"|[^{"])*)/g)].map(([, condition]) => condition).filter(Boolean))];

export const stylesOf = html => ({
    conditions: conditionsIn(html),
    hasBackground: /\burl\(|\bbackground=/i.test(html),
    pullsOut: mayPullOut(html),
    cutsOff: /overflow/i.test(html),
    floats: /float ?:|<(?:img|table)[^>]* align="?(?:left|right)/i.test(html),
    centres: /(justify|align|place)-(content|items|self) ?:[^;"}]{0,20}center/i.test(html),
});
