// A mail that came as plain text is stored escaped, with <br> between its lines.

import {el} from './dom.js';
import {wrapMatches} from './keywords.js';

export {keepNumbers, markTables};

<!--#include common/tables.js-->

export const isPlainText = html => !html.startsWith('<div class="zorvan-mail');

// Within its brackets, a web address is one that was broken over several lines for the journey.
export const joinAddresses = html =>
    html.replace(/&lt;https?:\/\/(?:(?!&[lg]t;)[^\s<>]|<br>(?!&[lg]t;)(?=[^\s<>])){1,4000}&gt;/gi, address => address.replaceAll('<br>', ''));

// Marks a closing run of quoted lines, with the line that announces it, unless nothing would be left. A signature or a
// mailing list's own lines may follow below a rule, but so may the answer to a line that was only picked out.
export function markClosingQuote(html) {
    const lines = html.split('<br>');
    const isBlank = line => line.trim() === '';
    const isQuoted = line => line.startsWith('&gt;');
    let end = lines.findLastIndex(isQuoted) + 1, start = end;
    if (end === 0)
        return html;
    while (end < lines.length && isBlank(lines[end]))
        ++end;
    if (end < lines.length && !/^(--|_{20,})\s*$/.test(lines[end]))
        return html;
    while (start > 0 && (isQuoted(lines[start - 1]) || isBlank(lines[start - 1])))
        --start;
    const announces = (...last) => /[\d@].*[:：]\s*$/.test(last.join(' ').slice(-300));
    if (end < lines.length && !announces(lines[start - 2], lines[start - 1])) // which may be broken
        return html;
    if (announces(lines[start - 1]))
        --start;
    while (start > 0 && isBlank(lines[start - 1]))
        --start;
    if (start === 0)
        return html;
    const rest = end < lines.length ? `<div>${lines.slice(end).join('<br>')}</div>` : '';
    return `${lines.slice(0, start).join('<br>')}<div data-quoted>${lines.slice(start, end).join('<br>')}</div>${rest}`;
}

// A web address ends before a sentence's last mark, before a bracket that it has not opened, and before a sign that turns
// what follows: it could read like another address.
const addresses = new RegExp(
    String.raw`\b(?:https?://|www\.)(?:[^\s<>"()，。；）\u202a-\u202e\u2066-\u2069]|\([^\s<>"()\u202a-\u202e\u2066-\u2069]*\))+(?<![.,;:!?'\]])|` +
    String.raw`(?<![\w.+\ufdd0-])[\w.+\ufdd0-]{1,64}@[\w\ufdd0-]+(?:\.\ufdd0?[\w-][\w\ufdd0-]*)+`, 'gi');

const PAUSE = '\ufdd0'; // stands in no text

// As HTML, a long address has places to break within.
export function linkAddresses(root, color = '') {
    const pauses = root.querySelectorAll('wbr');
    for (const pause of pauses)
        pause.replaceWith(PAUSE);
    const target = found => /^https?:\/\//i.test(found) ? found : /^www\./i.test(found) ? `http://${found}` : `mailto:${found}`;
    wrapMatches(root, addresses, found => {
        const link = el('a', {href: target(found.replaceAll(PAUSE, ''))});
        link.style.color = color;
        return link;
    }, 'a, style');
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT), broken = [];
    while (pauses.length && walker.nextNode())
        if (walker.currentNode.data.includes(PAUSE))
            broken.push(walker.currentNode);
    for (const text of broken)
        text.replaceWith(...text.data.split(PAUSE).flatMap(piece => [el('wbr'), piece]).slice(1));
}
