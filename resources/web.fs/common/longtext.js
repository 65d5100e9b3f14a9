// Texts that the engine can't lay out in time: their beginning is shown, and endless words get places to break at.

import {el} from './dom.js';
import {isPlainText} from './plaintext.js';
import {countsElements} from './styles.js';

const LONGEST = 1_500_000; // letters that are shown unasked; MailJson.cpp gives more. The engine lays out a million in a second
const LONGEST_JOINED = 150_000; // where many are put together, as in Thai, or are emoji or tabs, and cost ten times as much
const MOST_LETTERS = 10_000; // different ones, twice as many as a Chinese book has
const LONGEST_OF_MANY = 30_000; // as the engine looks for a font for each
const LONGEST_LINE = 300_000; // of plain text, as the engine looks for each line's direction
const LONGEST_WORD = 2_000; // that the engine lays out in time
// What joins letters or emoji to one sign, as the members of a family. A long row of them costs much more.
const JOINERS = '\\u094d\\u09cd\\u0a4d\\u0acd\\u0b4d\\u0c4d\\u0ccd\\u0d4d\\u0dca\\u1039\\u17d2\\u1b44\\ua9c0\\u200d', JOINED = `(?:[^ \\t\\n${JOINERS}]{1,8}[${JOINERS}]+)`;
const ENDLESS_SIGN = new RegExp(`${JOINED}{21}`, 'u'), PIECE = new RegExp(`(${JOINED}{20}|[^ \\t\\n]{1000})`, 'u');

// The source of many newsletters is indented by tabs, which nobody sees.
const showsTabs = html => isPlainText(html) || /<pre|white-space[^;"}]{0,99}(?:pre|break)/i.test(html);
const isOfJoined = html => (showsTabs(html) ? html : html.replaceAll('\t', '')).match(/[\t\u0900-\u1cff\u200d\ud83c-\ud83e]/g)?.length > LONGEST_JOINED / 4;
const hasEndlessLine = html => isPlainText(html) && html.split(/\n|<br>/).some(line => line.length > LONGEST_LINE);

function longestOf(html) {
    if (html.length <= LONGEST_JOINED)
        return LONGEST;
    if (new Set(html).size > MOST_LETTERS)
        return LONGEST_OF_MANY;
    return isOfJoined(html) ? LONGEST_JOINED : hasEndlessLine(html) ? LONGEST_LINE : LONGEST;
}

// Pictures within the text cost little, as does its style sheet, which stands last.
export const isTooLong = html => html.length > LONGEST_JOINED && html.replace(/"data:image[^"]*|<style>[^<]*/g, '').length > longestOf(html);

function endsOfOpen(html) {
    const open = [];
    for (const [, isEnd, name] of html.matchAll(/<(\/?)(\w+)/g))
        if (isEnd)
            open.pop();
        else if (!/^(?:area|br|col|hr|img|wbr)$/.test(name))
            open.push(name);
    return open.slice(1).reverse().map(name => `</${name}>`).join('');
}

// Of what is too long; all else is whole. A page that others have written below it stays, such as a company's warning.
export function beginningOf(html) {
    if (!isTooLong(html))
        return html;
    const longest = longestOf(html), tag = html.lastIndexOf('<', longest), isCut = html.lastIndexOf('>', longest) < tag;
    const beginning = html.slice(0, isCut || tag > longest / 2 ? tag : longest);
    const page = html.lastIndexOf('<div class="zorvan-page"'), sheet = html.indexOf('<style>', beginning.length);
    if (page > beginning.length && (sheet < 0 ? html.length : sheet) - page < LONGEST_JOINED)
        return beginning + endsOfOpen(beginning) + html.slice(page);
    return beginning + (/<style>[^<]*<\/style>/.exec(html)?.[0] ?? ''); // without it the mail would say other words
}

// For each end of a line the engine reads a text from its last blank on: minutes for a long one in Thai, or for accents upon
// accents. Nobody sees or copies what lets it begin anew. A long paragraph in Chinese has no blanks either, and stays as it is.
export function breakEndlessWords(root) {
    const isCounted = countsElements(root);
    const pause = () => isCounted ? '\u200b' : el('wbr');
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT), found = new Set;
    let run = [], length = 0; // the texts that the last word goes through, and its letters: tags don't end it
    while (walker.nextNode()) {
        const node = walker.currentNode, {data} = node, blank = data.search(/[ \t\n]/);
        if (node.parentNode.localName === 'style')
            continue;
        run.push(node);
        length += blank < 0 ? data.length : blank;
        if (length > LONGEST_WORD || ENDLESS_SIGN.test(data) || (data.length > LONGEST_WORD && data.split(/[ \t\n]/).some(word => word.length > LONGEST_WORD)))
            run.splice(0).forEach(part => found.add(part));
        if (blank >= 0) {
            run = [node];
            length = data.length - 1 - Math.max(...[' ', '\t', '\n'].map(sign => data.lastIndexOf(sign)));
        }
    }
    for (const node of found)
        node.replaceWith(pause(), ...node.data.split(PIECE).flatMap((piece, index) => index % 2 ? [piece, pause()] : piece));
}
