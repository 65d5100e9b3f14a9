// How wide the mail is laid out, and how much smaller that gets on the paper.

const PAPER = 650, PAPER_ACROSS = 910, SMALL_PAPER = 415; // pixels, as wide as A4 is upright, when it lies across, and A5

const missingIn = box => Math.max(0, box.scrollWidth - box.clientWidth - 1);

// Nobody scrolls on paper. What has a smaller window isn't meant to be seen.
function openWindows() {
    const isWindow = box => box.scrollHeight > box.clientHeight + 1 && box.clientHeight >= 20 && box.clientWidth >= 60;
    for (const box of all('*').filter(isWindow))
        if (['auto', 'scroll'].includes(getComputedStyle(box).overflowY))
            force(box, {'height': 'auto', 'max-height': 'none'});
}

// An invoice that was laid out as high as its sender's paper would leave a page empty, as it has less room here.
function dropHeights() {
    const lowestPaper = 900;
    const isPaper = box => box.clientHeight > lowestPaper && box.scrollHeight <= box.clientHeight;
    for (const box of all('div').filter(isPaper)) {
        force(box, {'height': 'auto', 'min-height': '0'});
        if (getComputedStyle(box).display === 'block') // or what follows would stand beside what floats in it
            force(box, {'display': 'flow-root'});
    }
}

<!--#include common/margin.js-->

// Nothing is printed there.
function takeInMargin() {
    body.style.paddingLeft = '';
    body.style.paddingRight = '';
    if (mayPullOut(body.innerHTML))
        body.style.paddingLeft = `${marginOf(body)}px`;
}

// At which nothing is missing in boxes that are as wide as the page, and cut off what is wider or let it scroll.
function widthOfBoxes(paper) {
    const widest = {hidden: 800, clip: 800, auto: 1100, scroll: 1100}; // what is wider isn't meant to be seen, or would be too small
    const isMeantWhole = (box, {overflowX, textOverflow}) => textOverflow === 'clip' && paper + missingIn(box) < widest[overflowX];
    body.style.width = `${paper}px`;
    const boxes = all('*').filter(box => missingIn(box) && box.clientHeight > 1 && isMeantWhole(box, getComputedStyle(box)));
    const width = boxes.reduce((most, box) => Math.max(most, paper + missingIn(box) + 1), 0);
    body.style.width = `${width}px`;
    return boxes.every(missingIn) ? 0 : width;
}

function widthAt(width) {
    body.style.width = `${width}px`;
    // What reads from the right runs out to the left, which counts only where all reads so.
    const sides = /rtl/i.test(body.innerHTML) ? ['rtl', 'ltr'] : ['ltr'];
    return Math.max(...sides.map(side => (body.dir = side, body.scrollWidth)));
}

// A box with "width: 100%" and a padding is wider than any page by that, and the ends of its lines would be missing.
function takeInEdges(width, missing) {
    const most = 120, wider = width + most;
    if (missing > most || Math.abs(widthAt(wider) - wider - missing) > 1)
        return;
    const side = body.scrollWidth > body.clientWidth ? 'paddingRight' : 'paddingLeft'; // what reads from the right runs out there
    body.style[side] = `${parseFloat(body.style[side] || 0) + missing}px`;
}

// What can't become as narrow as the paper gets smaller on it.
function fitPaper() {
    body.style.setProperty('--fit', 1);
    openWindows();
    dropHeights();
    takeInMargin();
    const narrowest = Math.max(widthOfBoxes(PAPER), widthAt(0));
    let widest = Math.max(PAPER, narrowest);
    // On a wider page, a centred box begins further right, and so does a table that is wider than the box.
    const missing = widthAt(widest) - widest;
    if (missing > 0 && widthAt(widest + 2 * missing) <= widest + 2 * missing)
        widest += 2 * missing;
    else if (missing > 0)
        takeInEdges(widest, missing);
    body.style.setProperty('--fit', Math.min(1, PAPER / widest));
    body.style.setProperty('--fit-across', Math.min(1, PAPER_ACROSS / widest));
    const narrow = widest > PAPER ? widest : Math.max(narrowest, widthOfBoxes(SMALL_PAPER));
    body.style.setProperty('--fit-small', Math.min(1, SMALL_PAPER / narrow));
    body.style.width = '';
    makeRoom();
}
