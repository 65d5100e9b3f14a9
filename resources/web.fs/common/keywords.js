// Finds and marks words in the texts of a document.

// Calls `wrap` for each match of the global pattern, and puts the element that it gives in the match's place.
export function wrapMatches(root, pattern, wrap, unlessInside) {
    root.normalize(); // the parser cuts a long text into several
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    const nodes = [];
    while (walker.nextNode())
        if (walker.currentNode.data.search(pattern) >= 0 && !walker.currentNode.parentElement.closest(unlessInside))
            nodes.push(walker.currentNode);
    // Splitting a text at each match would copy the rest of it every time.
    for (const node of nodes) {
        const {data} = node;
        const pieces = document.createDocumentFragment();
        let end = 0;
        for (const {0: found, index} of data.matchAll(pattern)) {
            pieces.append(data.slice(end, index), Object.assign(wrap(found), {textContent: found}));
            end = index + found.length;
        }
        pieces.append(data.slice(end));
        node.replaceWith(pieces);
    }
}

// The search finds a word with and without its accents.
const ACCENTS = '[\u0300-\u036f\u064b-\u0655]', allAccents = new RegExp(ACCENTS, 'g');
const withoutAccents = text => text.replace(/[\u00c0-\u024f\u0370-\u03ff\u0622-\u0626\u1e00-\u1fff]/g, sign => sign.normalize('NFD').replace(allAccents, ''));

let accented; // letters, by what they are without accents

function listAccented() {
    const list = new Map('łl øo đd ıi ёе'.split(' ').map(([letter, plain]) => [plain, letter]));
    for (const [first, end] of [[0xc0, 0x250], [0x370, 0x400], [0x622, 0x627], [0x1e00, 0x2000]])
        for (let code = first; code < end; ++code) {
            const letter = String.fromCharCode(code), plain = withoutAccents(letter).toLowerCase();
            if (plain !== letter.toLowerCase())
                list.set(plain, (list.get(plain) ?? '') + letter);
        }
    return list;
}

function patternOfLetter(letter) {
    accented ??= listAccented();
    const others = accented.get(letter.toLowerCase());
    return others ? `[${letter}${others}]${ACCENTS}*` : letter.replace(/[\\^$.*+?()[\]{}|]/, '\\$&');
}

// The search finds words by their beginnings, except in scripts that are written without blanks. A single letter would be
// found in every other word.
function patternOfWord(word) {
    const letters = [...withoutAccents(word)], isApart = /[\p{L}\p{N}]/u.test(letters[0]) && letters[0] < '\u0e00';
    return (isApart ? '(?<![\\p{L}\\p{N}])' : '') + letters.map(patternOfLetter).join('') +
        (isApart && letters.length === 1 ? '(?![\\p{L}\\p{N}])' : '');
}

// `keywords` has commas between the words, and two for the one within an amount.
const patternOf = keywords => {
    const words = keywords.split(/(?<!\d,),(?!,\d)/).map(word => word.replaceAll(',,', ',').trim()).filter(Boolean)
        .sort((a, b) => b.length - a.length);
    return words.length ? new RegExp(words.map(patternOfWord).join('|'), 'giu') : undefined;
};

export function keywordMarker(keywords) {
    const pattern = patternOf(keywords);
    return root => {
        if (pattern)
            wrapMatches(root, pattern, () => document.createElement('mark'), 'style, mark');
        return root;
    };
}

const MOST_FOUND = 2000; // in one mail; drawing countless marks would hold the page up

// Gives the ranges of the first words, and leaves the elements as they are.
export function keywordFinder(keywords) {
    const pattern = patternOf(keywords);
    return root => {
        const ranges = [];
        if (!pattern)
            return ranges;
        root.normalize();
        const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT);
        while (ranges.length < MOST_FOUND && walker.nextNode()) {
            const node = walker.currentNode;
            if (node.parentElement.closest('style'))
                continue;
            for (const {0: found, index} of node.data.matchAll(pattern)) {
                if (ranges.length === MOST_FOUND)
                    break;
                const range = new Range;
                range.setStart(node, index);
                range.setEnd(node, index + found.length);
                ranges.push(range);
            }
        }
        return ranges;
    };
}
