// What a mail sets out at its left, as text processors do with a table in the margin of their page. The pages for printing and
// writing have this, too, and can't import it.

const WIDEST_MARGIN = 100; // pixels; what a mail pulls out further isn't meant to be seen

const mayPullOut = html => /(margin|indent)[^:;]{0,20}:[^;"<}]{0,100}- ?[\d.]/i.test(html); // by one below zero

// How far words stand out, in pixels.
function marginOf(place) {
    const edge = place.getBoundingClientRect().left, range = new Range;
    const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT);
    let margin = 0;
    while (texts.nextNode()) {
        range.selectNodeContents(texts.currentNode);
        const {left, width} = range.getBoundingClientRect();
        const isSeen = width && texts.currentNode.data.trim(); // what isn't displayed has no width
        if (isSeen && edge - left <= WIDEST_MARGIN)
            margin = Math.max(margin, edge - left);
    }
    return margin;
}
