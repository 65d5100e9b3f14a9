// Finds and marks words in the texts of a document.

// Calls `wrap` for each match of the global pattern, and puts the element that it gives in the match's place.
export function wrapMatches(root, pattern, wrap, unlessInside) {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    const nodes = [];
    while (walker.nextNode())
        if (walker.currentNode.data.search(pattern) >= 0 && !walker.currentNode.parentElement.closest(unlessInside))
            nodes.push(walker.currentNode);
    for (const node of nodes)
        for (const match of [...node.data.matchAll(pattern)].reverse()) {
            const found = node.splitText(match.index);
            found.splitText(match[0].length);
            found.replaceWith(Object.assign(wrap(match[0]), {textContent: match[0]}));
        }
}

// `keywords` has commas between the words.
export function keywordMarker(keywords) {
    const words = keywords.split(',').map(word => word.trim()).filter(Boolean).sort((a, b) => b.length - a.length);
    const pattern = new RegExp(words.map(word => word.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')).join('|'), 'gi');
    return root => {
        if (words.length)
            wrapMatches(root, pattern, () => document.createElement('mark'), 'style, mark');
        return root;
    };
}
