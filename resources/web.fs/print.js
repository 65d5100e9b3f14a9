// Runs in the print page, whose own scripts are off. It dresses the page and fetches what was still on the
// server when the page was written.

const style = new CSSStyleSheet;
style.replaceSync(`
    body { margin: 32px 40px; color: var(--paper_text); font: var(--font_body); overflow-wrap: break-word; }
    @media print { body { margin: 0; } }
    @page { margin: 18mm; }
    .print-subject { margin: 0 0 12px; font: var(--font_title); }
    .print-head { width: 100%; margin-bottom: 20px; padding-bottom: 12px; border-spacing: 0;
                  border-bottom: 1px solid; font: var(--font_normal); }
    .print-head th { width: 0; padding: 1px 16px 1px 0; text-align: start; vertical-align: top; white-space: nowrap; }
    .name:not(:empty) + .address::before { content: ' <'; }
    .name:not(:empty) + .address::after { content: '>'; }
    /* What the program says stands above the mail, which draws nothing there, however it pulls itself upwards. */
    .print-body { display: flow-root; zoom: var(--fit, 1); clip-path: inset(0 -100vmax -1000000px); --page: none; }
    @media print { .print-body { --page: calc(94vh / var(--fit, 1)); } }
    @media print and (orientation: landscape) {
        .print-body { zoom: var(--fit-across, 1); --page: calc(94vh / var(--fit-across, 1)); } }
    .print-subject, .print-head, .print-body.plain, .print-body :is(pre, code, tt, kbd, samp) {
        font-variant-ligatures: none; }
    .print-body { line-height: 1.57; } /* The font's own is one height for all letters, and a mail has larger ones. */
    .print-body.designed { line-height: normal; }
    .print-meeting { margin-bottom: 20px; }
    .zorvan-page { display: flow-root; overflow: visible clip !important; } /* as in the pane */
    .print-body * { page: auto !important; } /* Text processors name theirs, and each name would begin a new page. */
    .print-body img:where(:not([background])) { max-width: 100%; }
    .print-body img[target] { height: auto !important; }
    /* The words of a long exchange would have no room left. */
    .print-body ${'blockquote '.repeat(12)} { margin-inline: 0 !important; padding-inline: 0 !important; border-inline: 0 !important; }
    .print-body pre, .print-body.plain { white-space: pre-wrap; }
    .print-body.plain, .print-body.plain .table { unicode-bidi: plaintext; }
    .print-body.plain .table { font-family: monospace; font-size: min(1em, 650px / var(--letters) * 1.55); white-space: pre; }
    .print-body[data-loading]::before { content: attr(data-loading); }
    .print-files { margin: -8px 0 20px; padding: 0 0 12px; border-bottom: 1px solid; font: var(--font_normal); list-style: none; }
    .print-files:empty { display: none; }
    .print-files li::before { content: ''; display: inline-block; width: 14px; height: 14px; margin-inline-end: 6px;
                              vertical-align: -2px; background: currentColor; -webkit-print-color-adjust: exact;
                              -webkit-mask: var(--mark_attachment) center / contain no-repeat; }`);
document.adoptedStyleSheets = [...document.adoptedStyleSheets, style];

const emailId = document.documentElement.dataset.emailId;
const body = document.querySelector('body > .print-body');
const meeting = document.querySelector('body > .print-meeting');

<!--#include common/tables.js-->

// What has its own colors has lines as high as in the reading pane, or boxes that were made for them would cut words off. They
// are looked for as in common/styles.js, which can't be imported here.
function markKind() {
    const isPlain = !body.querySelector(':scope > .zorvan-mail');
    body.classList.toggle('plain', isPlain);
    if (isPlain)
        body.innerHTML = markTables(body.innerHTML);
    body.classList.toggle('designed', !isPlain && /[\s;"{](?:(?:-webkit-text-fill-)?color|bgcolor|background(?:-color|-image)?)\s*[:=]/i.test(body.innerHTML));
}

// A mail could put another amount on the paper than stands here, by rules for print or for another width.
function keepLook(rules = [...body.querySelectorAll('style')].flatMap(style => [...style.sheet.cssRules])) {
    for (const rule of [...rules].filter(rule => rule instanceof CSSMediaRule)) {
        rule.media.mediaText = matchMedia(rule.media.mediaText).matches ? 'all' : 'not all';
        keepLook(rule.cssRules);
    }
}

// Text processors set a table out into the margin of their page, where nothing is printed. What a mail pulls out further isn't
// meant to be seen.
function takeInMargin() {
    body.style.paddingLeft = '';
    if (!/(margin|indent)[^:;]{0,20}:[^;"<}]{0,100}- ?[\d.]/i.test(body.innerHTML))
        return;
    const widest = 100, edge = body.getBoundingClientRect().left, range = new Range;
    const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
    let margin = 0;
    while (texts.nextNode()) {
        range.selectNodeContents(texts.currentNode);
        const outside = edge - range.getBoundingClientRect().left;
        if (range.getBoundingClientRect().width && outside <= widest)
            margin = Math.max(margin, outside);
    }
    body.style.paddingLeft = `${margin}px`;
}

// Nobody scrolls on paper. What has a smaller window isn't meant to be seen.
function openWindows() {
    const isWindow = box => box.scrollHeight > box.clientHeight + 1 && box.clientHeight >= 20 && box.clientWidth >= 60;
    for (const box of [...body.querySelectorAll('*')].filter(isWindow))
        if (['auto', 'scroll'].includes(getComputedStyle(box).overflowY)) {
            box.style.setProperty('height', 'auto', 'important');
            box.style.setProperty('max-height', 'none', 'important');
        }
}

// An invoice that was laid out as high as its sender's paper would leave a page empty, as it has less room here.
function dropHeights() {
    const lowestPaper = 900;
    const isPaper = box => box.clientHeight > lowestPaper && box.scrollHeight <= box.clientHeight;
    for (const box of [...body.querySelectorAll('div')].filter(isPaper)) {
        box.style.setProperty('height', 'auto', 'important');
        box.style.setProperty('min-height', '0', 'important');
        if (getComputedStyle(box).display === 'block') // or what follows would stand beside what floats in it
            box.style.setProperty('display', 'flow-root', 'important');
    }
}

const isNarrowed = picture =>
    (parseFloat(picture.getAttribute('width') ?? picture.style.width) || picture.naturalWidth) > picture.clientWidth + 1;

const isTooHigh = picture =>
    isNarrowed(picture) && picture.clientHeight * picture.naturalWidth > picture.clientWidth * picture.naturalHeight * 1.02;

// A photo that is narrower than it was sent is lower, too. It is marked by what no mail's sheet may ask for.
function keepShape(picture) {
    if (isTooHigh(picture))
        picture.setAttribute('target', '');
}

const ownStyles = new Map; // of the boxes that makeRoom() has changed

function dress(box, style) {
    if (!ownStyles.has(box))
        ownStyles.set(box, box.style.cssText);
    for (const [name, value] of Object.entries(style))
        box.style.setProperty(name, value, 'important');
}

// A picture that has come makes the boxes around it higher, and what was right for low ones is wrong then.
function undress() {
    for (const [box, style] of ownStyles)
        box.style.cssText = style;
    ownStyles.clear();
}

const PAPER = 650; // pixels, as wide as it is upright

const missingIn = box => Math.max(0, box.scrollWidth - box.clientWidth - 1);

// At which nothing is missing in boxes that are as wide as the page, and cut off what is wider or let it scroll.
function widthOfBoxes() {
    const widest = {hidden: 800, clip: 800, auto: 1100, scroll: 1100}; // what is wider isn't meant to be seen, or would be too small
    const isMeantWhole = (box, {overflowX, textOverflow}) => textOverflow === 'clip' && PAPER + missingIn(box) < widest[overflowX];
    body.style.width = `${PAPER}px`;
    const boxes = [...body.querySelectorAll('*')].filter(box => missingIn(box) && box.clientHeight > 1 && isMeantWhole(box, getComputedStyle(box)));
    const width = boxes.reduce((most, box) => Math.max(most, PAPER + missingIn(box) + 1), 0);
    body.style.width = `${width}px`;
    return boxes.every(missingIn) ? 0 : width;
}

const lossOf = box => box.localName === 'img' ? -box.clientWidth : missingIn(box);

// Makes the changes all at once, or else one by one, and takes back what makes a value larger. The engine lays out the whole mail
// for each.
function changeWithoutHarm(changes, measure, rounded = 0) {
    const mostTries = Math.min(50, 50_000 / body.getElementsByTagName('*').length);
    let before = changes.length && measure();
    const keeps = some => {
        const undo = some.map(change => change());
        const after = measure(), isHarmless = after.every((value, i) => value <= before[i] + rounded);
        if (isHarmless)
            before = after;
        else
            undo.reverse().forEach(takeBack => takeBack());
        return isHarmless;
    };
    if (changes.length && !keeps(changes) && changes.length > 1)
        changes.slice(0, mostTries).forEach(change => keeps([change]));
}

// Beside a cell that takes all the width, a picture has hardly any left, though it may be the code of a ticket. It gets its own
// where nothing is cut off by that, and no other picture gets narrower.
function giveRoom() {
    const boxes = [body, ...body.querySelectorAll('*')];
    const free = (pictures, isFree) => pictures.forEach(picture => picture.toggleAttribute('background', isFree));
    free([...body.querySelectorAll('img[background]')], false);
    const narrowed = [...body.querySelectorAll('tr img')].filter(isNarrowed), widths = narrowed.map(({clientWidth}) => clientWidth);
    free(narrowed, true);
    const growing = narrowed.filter((picture, i) => picture.clientWidth > widths[i]);
    free(narrowed, false);
    const rows = [...new Set(growing.map(picture => picture.closest('tr')))];
    const changes = rows.map(row => growing.filter(picture => picture.closest('tr') === row))
        .map(pictures => () => (free(pictures, true), () => free(pictures, false)));
    changeWithoutHarm(changes, () => boxes.map(lossOf));
    const freed = [...body.querySelectorAll('img[background]')];
    freed.forEach(picture => picture.removeAttribute('target'));
    freed.filter(isTooHigh).forEach(picture => picture.setAttribute('target', ''));
}

// A box that stands in a line is never broken, but cut through where it is longer than a page, and with it a line of words or the
// picture there. Newsletters write their columns so. One that takes the whole line stays where it is as a block.
function breakColumns() {
    const lowestPage = 600;
    for (const box of [...body.querySelectorAll('*')].filter(box => box.clientHeight > lowestPage)) {
        const around = box.parentElement, {paddingLeft, paddingRight} = getComputedStyle(around);
        const line = around.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight);
        if (getComputedStyle(box).display === 'inline-block' && line > 0 && box.offsetWidth > line - 2)
            dress(box, {'display': 'flow-root'});
    }
}

const isFlexible = display => ['flex', 'grid'].includes(display);

// Nor is a flexible box or a grid ever broken. What a long one holds floats to where it stood, line by line, unless something else
// moves, is cut off or gets narrower by that.
function breakFlexible() {
    const lowestPage = 600, rounded = 2, boxes = [body, ...body.querySelectorAll('*')];
    const holdsText = box => [...box.childNodes].some(node => node.nodeType === Node.TEXT_NODE && node.data.trim());
    const isLong = box => box.clientHeight > lowestPage && isFlexible(getComputedStyle(box).display) && !holdsText(box);
    const floats = boxes.filter(isLong).map(floatsIn).filter(Boolean), items = new Set(floats.flatMap(rules => [...rules.keys()]));
    const places = () => [...items].map(item => item.getBoundingClientRect()).flatMap(({x, y}) => [x, -x, y]);
    const changes = floats.map(rules => () => {
        const former = [...rules.keys()].map(box => [box, box.style.cssText]);
        rules.forEach((style, box) => dress(box, style));
        return () => former.forEach(([box, style]) => { box.style.cssText = style; });
    });
    changeWithoutHarm(changes, () => [...boxes.map(lossOf), ...places()], rounded);
}

// Nothing where boxes stand in another order than they are written.
function floatsIn(box) {
    const {direction, paddingLeft, paddingRight, paddingTop} = getComputedStyle(box), {left, top} = box.getBoundingClientRect();
    const [side, otherSide, way] = direction === 'rtl' ? ['right', 'left', -1] : ['left', 'right', 1];
    const width = box.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight);
    const share = length => `${length / width * 99.9}%`; // else they might not fit beside each other
    const mostAbove = 100; // what stands in the middle beside long words would begin on a page of its own
    const start = left + box.clientLeft + parseFloat(paddingLeft) + (way < 0 ? width : 0), rules = new Map;
    let before = start, above = top + box.clientTop + parseFloat(paddingTop), below = above;
    for (const item of box.children) {
        const place = item.getBoundingClientRect();
        if (!place.width)
            continue;
        const isNewLine = (place[side] - before) * way < -1;
        if (isNewLine)
            [before, above] = [start, below];
        if (place.top < above - 1)
            return;
        rules.set(item, {'float': side, 'clear': isNewLine ? side : 'none', 'box-sizing': 'border-box',
                         'width': share(place.width), 'min-width': '0', 'max-width': 'none',
                         'margin': `${Math.min(place.top - above, mostAbove)}px 0 0`, [`margin-${side}`]: share((place[side] - before) * way)});
        before = place[otherSide];
        below = Math.max(below, place.bottom);
    }
    // By its own content, a cell would now become too narrow.
    rules.set(box, {'display': 'flow-root', 'height': 'auto', 'min-height': '0', 'box-sizing': 'border-box',
                    'min-width': box.closest('td') ? `${box.getBoundingClientRect().width}px` : '0'});
    return rules;
}

// A picture is cut through at the end of a page where it is higher than one, be it a label or a phone's picture of a ticket with
// its code, and so is all that stands in a flexible box. So it becomes as high as the page, unless its words would be too small
// then, and the box stays together. So does the row of a table, and a card in its frame: the picture, or larger letters, would
// stand on the next page alone.
function keepTogether(fit) {
    const lowestPage = 600 / fit, longest = 1900 / fit;
    const pictures = [...body.querySelectorAll('img')];
    const isWhole = (box, {display, borderTopWidth, borderTopLeftRadius}) => {
        const isRow = display === 'table-row' && box.childElementCount > 1;
        const isCard = borderTopWidth !== '0px' || borderTopLeftRadius !== '0px';
        return isFlexible(display) || isRow && box.clientHeight < lowestPage / 2 || (isRow || isCard) && box.querySelector('img');
    };
    const whole = [...body.querySelectorAll('*')].filter(box => box.clientHeight < lowestPage && isWhole(box, getComputedStyle(box)));
    // Across the paper, a photo is half as high again.
    for (const picture of pictures.filter(({clientHeight}) => clientHeight > lowestPage / 1.5 && clientHeight < longest))
        dress(picture, {'max-height': 'var(--page)', 'object-fit': 'contain'});
    for (const box of whole)
        dress(box, {'break-inside': 'avoid'});
    for (const picture of pictures) { // else each stays with the next one, and two of them may be higher than a page
        let lines = picture.parentElement;
        while (getComputedStyle(lines).display === 'inline')
            lines = lines.parentElement;
        dress(lines, {'orphans': '1', 'widows': '1'});
    }
}

// What can't become as narrow as the paper gets smaller on it.
function fitPaper() {
    const across = 910;
    body.style.setProperty('--fit', 1);
    openWindows();
    dropHeights();
    takeInMargin();
    const boxes = widthOfBoxes();
    // What reads from the right runs out to the left, which counts only where all reads so.
    const sides = /rtl/i.test(body.innerHTML) ? ['rtl', 'ltr'] : ['ltr'];
    const widthAt = width => {
        body.style.width = `${width}px`;
        return Math.max(...sides.map(side => (body.dir = side, body.scrollWidth)));
    };
    let widest = Math.max(PAPER, boxes, widthAt(0));
    // On a wider page, a centred box begins further right, and so does a table that is wider than the box.
    const missing = widthAt(widest) - widest;
    if (missing > 0 && widthAt(widest + 2 * missing) <= widest + 2 * missing)
        widest += 2 * missing;
    body.style.setProperty('--fit', Math.min(1, PAPER / widest));
    body.style.setProperty('--fit-across', Math.min(1, across / widest));
    body.style.width = '';
    makeRoom();
}

function fetchMissing() {
    if (body.dataset.loading)
        callNative(`cmd=email_content&email_id=${emailId}`, html => {
            if (!html)
                return;
            delete body.dataset.loading;
            body.innerHTML = html;
            markKind();
            keepLook();
            fitPaper();
        });
    if (meeting)
        callNative(`cmd=email_calendar&email_id=${emailId}`, html => { meeting.innerHTML = html; });
    for (const picture of body.querySelectorAll('img[src^="cid:"]')) {
        const askAgain = () => { picture.src = picture.getAttribute('src'); };
        if (!picture.complete) // the answer that is on its way may be older than the part
            picture.addEventListener('error', askAgain, {once: true});
        else if (!picture.naturalWidth)
            askAgain();
    }
}

// Of some pictures, only they themselves tell how large they are.
function makeRoom() {
    const fit = body.style.getPropertyValue('--fit');
    undress();
    body.style.setProperty('--fit', 1);
    body.style.width = `${PAPER / fit}px`;
    giveRoom();
    breakColumns();
    breakFlexible();
    keepTogether(fit);
    body.style.width = '';
    body.style.setProperty('--fit', fit);
}

let lastPicture;
body.addEventListener('load', ({target}) => {
    keepShape(target);
    if (document.readyState !== 'complete')
        return;
    clearTimeout(lastPicture); // hundreds may come at once
    lastPicture = setTimeout(makeRoom, 50);
}, true);
addEventListener('load', makeRoom);
markKind();
keepLook();
fitPaper();
body.querySelectorAll('img').forEach(keepShape);
fetchMissing();
