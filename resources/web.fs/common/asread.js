// Many programs drop the sheet of a quoted mail. Where it decides which words are in sight, others would read other ones than the
// person who answers.

import {el} from './dom.js';
import {Sight, textsIn} from './sight.js';

const MOST_COMPARED = 5000; // texts; of more, it would take too long to tell
const NOTHING = '\u200b'; // an element without any text could change others

const isDrawn = text => {
    const range = new Range;
    range.selectNodeContents(text);
    return range.getClientRects().length > 0;
};

function lookAt(texts, body, {pullsOut}) {
    const sight = new Sight(body, pullsOut);
    return texts.map(text => [getComputedStyle(text.parentElement).visibility, isDrawn(text) && sight.shows(text)].join());
}

// Lines as HTML, with links. For a moment, signs that nobody sees stand around what is a link, with its number. They cost no
// search for a font.
function linesOf(body, texts, seen) {
    const former = texts.map(text => text.data);
    texts.forEach(text => { text.data = seen.has(text) ? text.data.replace(/[\u2061-\u2063]/g, NOTHING) : NOTHING; });
    const links = [...body.querySelectorAll('a[href]')];
    links.forEach((link, i) => {
        const own = textsIn(link).filter(text => seen.has(text));
        if (own.length) {
            own[0].data = own[0].data.replace(/\S/, `\u2061${i}\u2062$&`);
            own.at(-1).data += '\u2063';
        }
    });
    const lines = body.innerText.replaceAll(NOTHING, '').trim();
    texts.forEach((text, i) => { text.data = former[i]; });
    const parts = lines.split(/\u2061(\d+)\u2062([^\u2063]*)\u2063/); // in turn a text, the number of a link, and its words
    const addressOf = link => link.getAttribute('href').replace(/[<>]/g, encodeURIComponent);
    return el('div', {}, parts.map((part, i) => i % 3 === 2 ? el('a', {href: addressOf(links[parts[i - 1]])}, part) : i % 3 === 0 && part)).innerHTML;
}

// The words in sight, or undefined if others read the same. Of a long mail there are none.
export function wordsBySheet(body, styles) {
    const {sheet} = body.querySelector('style'), texts = textsIn(body);
    if (!sheet || texts.length > MOST_COMPARED)
        return sheet ? '' : undefined;
    const here = lookAt(texts, body, styles);
    sheet.disabled = true;
    const elsewhere = lookAt(texts, body, styles);
    sheet.disabled = false;
    return here.join() === elsewhere.join() ? undefined : linesOf(body, texts, new Set(texts.filter((_, i) => here[i] === 'visible,true')));
}
