// A mail that came as plain text is stored escaped, with <br> between its lines.

import {el} from './dom.js';
import {wrapMatches} from './keywords.js';

const WIDEST_TABLE = 100; // letters; more would be too small to be read
const MOST_LINES = 3000; // in which tables are looked for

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

// In letters of different widths, what stands in a table would be read below the heading beside its own. So its lines get letters
// of one width, and whatever stands around them stays as it is. See also print.js.
export const markTables = html => html.split(/(<\/?div[^>]*>)/).map(markTablesIn).join(''); // the closing quote stands by itself

function markTablesIn(html) {
    const lines = html.split('<br>'), rows = lines.slice(0, MOST_LINES).map(readRow);
    const isIn = (row, fewest) => row && row.length <= WIDEST_TABLE && row.gaps >= fewest;
    const reach = (row, step) => {
        for (;;)
            if (isIn(rows[row + step], 1))
                row += step;
            else if (rows[row + step]?.length === 0 && isIn(rows[row + 2 * step], 2))
                row += 2 * step;
            else
                return row;
    };
    for (let row = 1, done = 0; row < rows.length; ++row) {
        const [above, here] = [rows[row - 1], rows[row]];
        if (!isIn(above, 1) || !isIn(here, 2) || here.words.filter(edges => edges.some(edge => above.edges.has(edge))).length < 2)
            continue;
        const start = Math.max(done, reach(row - 1, -1)), end = reach(row, 1);
        const letters = Math.max(...rows.slice(start, end + 1).map(({length}) => length));
        lines[start] = `<span class="table" style="--letters:${letters}">${lines[start]}`;
        lines[end] += '</span>';
        row = done = end + 1;
    }
    return lines.join('<br>');
}

function readRow(html) {
    const text = html.slice(0, 10 * WIDEST_TABLE).replaceAll('&nbsp;', ' ').replace(/&#?\w+;/g, '-').trimEnd();
    const line = text.split('\t').reduce((line, words) => line + ' '.repeat(8 - line.length % 8) + words);
    const words = line.length > WIDEST_TABLE ? [] : [...line.matchAll(/(?<=\S)[ \u00a0]{2,}(?=(\S+))/g)]
        .map(({0: gap, 1: word, index}) => [index + gap.length, -(index + gap.length + word.length)]);
    const isRule = line && !/[\p{L}\p{N}]/u.test(line);
    return {length: line.length, words, edges: new Set(words.flat()), gaps: isRule ? Infinity : words.length + /^[ \u00a0]{2}/.test(line)};
}

// A web address ends before a sentence's last mark, before a bracket that it has not opened, and before a sign that turns
// what follows: it could read like another address.
const addresses = new RegExp(
    String.raw`\b(?:https?://|www\.)(?:[^\s<>"()，。；）\u202a-\u202e\u2066-\u2069]|\([^\s<>"()\u202a-\u202e\u2066-\u2069]*\))+(?<![.,;:!?'\]])|` +
    String.raw`(?<![\w.+-])[\w.+-]{1,64}@[\w-]+(?:\.[\w-]+)+`, 'gi');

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
