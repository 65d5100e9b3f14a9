// What of a mail's words is in sight. Its own sheet may hide some in many ways.

<!--#include common/colors.js-->

const LEAST_SIZE = 4, LEAST_ROOM = 4; // pixels
const PATIENCE = 2000; // milliseconds: it takes some over each letter at an edge
const LEAST_PART = 0.4; // of a letter: one that is cut in half can be read
const BELONGS_TO_LETTER = /[\p{M}\u200d\udc00-\udfff]/u; // before it
const LEAST_WINDOW = {width: 60, height: 20}; // of what scrolls
const COVERS = 200; // texts that come next and may lie over what is marked
const LEAST_SPACING = -0.25; // of the letters' size: below it they lie on one another, and a sentence looks like a full stop
const LEAST_OPACITY = 0.1;

const HAS_NO_EDGE = /^(inline|contents|table-(row|.*-group))$/; // a row doesn't cut off a cell that goes on below

const overlap = (one, other) => ({left: Math.max(one.left, other.left), right: Math.min(one.right, other.right),
                                  top: Math.max(one.top, other.top), bottom: Math.min(one.bottom, other.bottom)});

const meet = (one, other) => one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom;

const hasRoom = ({left, right, top, bottom}) => right - left >= LEAST_ROOM && bottom - top >= LEAST_ROOM;

// The parts of a text, as pairs of offsets, whose boxes are `unseen`. Where that answers nothing, their halves are looked at. When
// the time is up the others count as seen: nobody takes so many for a number.
function partsOf(text, unseen, endTime) {
    const range = text.ownerDocument.createRange(), parts = [];
    const look = (start, end) => {
        range.setStart(text, start);
        range.setEnd(text, end);
        const box = range.getBoundingClientRect();
        let middle = (start + end) >> 1;
        while (middle < end && BELONGS_TO_LETTER.test(text.data[middle]))
            ++middle;
        const isLetter = middle === start || middle === end, answer = box.width ? unseen(box, isLetter) : false;
        if (answer)
            parts.push([start, end]);
        else if (answer === undefined && !isLetter && performance.now() < endTime) {
            look(start, middle);
            look(middle, end);
        }
    };
    look(0, text.length);
    return parts;
}

const isBeyond = (room, fontSize) => (box, isLetter) => {
    const seen = overlap(box, room), width = seen.right - seen.left, height = seen.bottom - seen.top;
    if (box.width - width <= 1 && box.height - height <= fontSize / 2) // a line can be lower than its letters
        return false;
    return (isLetter ? width < box.width * LEAST_PART || height < box.height * LEAST_PART : !hasRoom(seen)) || undefined;
};

const isBelow = cover => (box, isLetter) => {
    const hidden = overlap(box, cover), width = hidden.right - hidden.left, height = hidden.bottom - hidden.top;
    if (!hasRoom(hidden))
        return false;
    const least = isLetter ? 1 - LEAST_PART : 1;
    return (width >= box.width * least && height >= box.height * least) || undefined;
};

// In order, and none twice.
const join = parts => parts.sort(([one], [other]) => one - other).reduce((joined, [start, end]) => {
    const last = joined.at(-1);
    if (last && start <= last[1])
        last[1] = Math.max(last[1], end);
    else
        joined.push([start, end]);
    return joined;
}, []);

// Who copies a wide table means its last columns, too. In a smaller window, nobody would look for more.
function withWhatScrolls({left, right, top, bottom}, element, {overflowX, overflowY, direction}) {
    const isWindow = right - left >= LEAST_WINDOW.width && bottom - top >= LEAST_WINDOW.height;
    const scrolls = overflow => isWindow && ['auto', 'scroll'].includes(overflow);
    if (scrolls(overflowX))
        [left, right] = direction === 'rtl' ? [-Infinity, right - element.scrollLeft] : [left - element.scrollLeft, Infinity];
    if (scrolls(overflowY))
        [top, bottom] = [top - element.scrollTop, Infinity];
    if (overflowX === 'visible') // as of one page of several
        [left, right] = [-Infinity, Infinity];
    return {left, right, top, bottom};
}

const copyOf = ({left, right, top, bottom}) => ({left, right, top, bottom}); // which answers much sooner than the engine's box

const rangeOf = text => {
    const range = text.ownerDocument.createRange();
    range.selectNodeContents(text);
    return range;
};

const boxOf = text => copyOf(rangeOf(text).getBoundingClientRect());
const linesOf = text => [...rangeOf(text).getClientRects()];

// As letters on one line. In most fonts, the box of large ones reaches far into the line above.
const isMostlyUnder = (box, other) => {
    const {left, right} = overlap(box, other), centre = ({top, bottom}) => (top + bottom) / 2;
    return right - left > box.width / 2 && Math.abs(centre(box) - centre(other)) < Math.max(box.height / 2, other.height / 4);
};

// These are painted over all words before them. Other boxes have their grounds below.
const ARRANGES = /flex|grid|-box/, LIFTS = ['transform', 'perspective', 'filter', 'backdropFilter', 'clipPath'];

const isLifted = (style, around) => style.display.startsWith('inline') || style.float !== 'none' || style.opacity !== '1' ||
    ARRANGES.test(around.display) || LIFTS.some(property => style[property] !== 'none');

// As in "rgb(255, 255, 255) 0px -24px 0px 2px".
const SHADOW = /rgb\([^)]*\) (\S+)px (\S+)px \S+ (\S+)px(?! inset)/g;

const shadowsOf = ({left, right, top, bottom}, {boxShadow}) => [...boxShadow.matchAll(SHADOW)].map(([, ...lengths]) => {
    const [x, y, spread] = lengths.map(Number);
    return {left: left + x - spread, right: right + x + spread, top: top + y - spread, bottom: bottom + y + spread};
});

function textsIn(body) {
    const walker = document.createTreeWalker(body, NodeFilter.SHOW_TEXT), texts = [];
    while (walker.nextNode())
        texts.push(walker.currentNode);
    return texts.filter(text => text.data.trim() && text.parentElement.localName !== 'style');
}

// Of the moment in which it is made.
class Sight {
    #endTime = performance.now() + PATIENCE;
    // By element: the grounds, how much shines through, the room that cuts off what is beyond, how it arranges what it holds, the
    // element that lifts it, and whether it covers others then.
    #places = new Map;
    #covered = new Map; // parts of texts

    // A page without a ground of its own shows a mail without colours. Where a mail `pullsOut` words by a negative margin, nobody
    // can scroll to those at the top, or at the side that it reads from.
    constructor(body, pullsOut) {
        const root = body.parentElement, {left, top} = body.getBoundingClientRect(); // the body may be shrunk, and its words with it
        const room = pullsOut && {left: root.dir === 'rtl' ? -Infinity : left, right: Infinity, top, bottom: Infinity};
        this.#places.set(body, {grounds: lay([getComputedStyle(root).backgroundColor]), opacity: 1, room});
    }

    // Each word of a line is painted over the ones before it, and so is a box that is lifted. A stranger could use up the time with
    // those that nobody asks about.
    findCovered(texts, asked = new Set(texts)) {
        const boxes = texts.map(boxOf), lowest = []; // how far down the texts reach until there
        for (const {bottom} of boxes)
            lowest.push(Math.max(bottom, lowest.at(-1) ?? bottom));
        texts.forEach((text, i) => {
            // Letters that margins pull together look like a full stop, too.
            if (asked.has(texts[i - 1]) && meet(boxes[i - 1], boxes[i]) &&
                isMostlyUnder(linesOf(texts[i - 1]).at(-1), linesOf(text)[0]) &&
                !this.unseenPartsOf(text).length)
                this.#covered.set(texts[i - 1], [[0, texts[i - 1].length]]);
            for (let element = text.parentElement; i && !element.contains(texts[i - 1]); element = element.parentElement)
                for (const cover of this.#coversOf(element))
                    for (let before = i; before-- && lowest[before] > cover.top;)
                        if (asked.has(texts[before]) && hasRoom(overlap(boxes[before], cover)) &&
                            !this.#placeOf(element).lifted.contains(texts[before]))
                            this.#hide(texts[before], cover);
        });
    }

    #hide(text, cover) {
        const parts = partsOf(text, isBelow(cover), this.#endTime).filter(part => text.data.slice(...part).trim()); // blanks part words
        this.#covered.set(text, [...this.#covered.get(text) ?? [], ...parts]);
    }

    #coversOf(element) {
        const {lifted, covers} = this.#placeOf(element);
        if (!lifted || !covers || performance.now() > this.#endTime)
            return [];
        const boxes = [...element.getClientRects()].map(copyOf);
        return [...boxes, ...boxes.flatMap(box => shadowsOf(box, getComputedStyle(element)))];
    }

    // As pairs of offsets.
    unseenPartsOf(text) {
        const element = text.parentElement, {fontSize, letterSpacing, color, textShadow} = getComputedStyle(element);
        const {grounds, opacity, room} = this.#placeOf(element);
        const isLost = ink => grounds.every(ground => !differ(mix(ink, ground), ground));
        const size = parseFloat(fontSize);
        if (size < LEAST_SIZE || parseFloat(letterSpacing) < size * LEAST_SPACING || opacity < LEAST_OPACITY ||
            (grounds && isLost(color) && (textShadow.match(COLORS)?.every(isLost) ?? textShadow === 'none')))
            return [[0, text.length]];
        const beyond = room ? partsOf(text, isBeyond(room, size), this.#endTime) : [];
        return join([...beyond, ...this.#covered.get(text) ?? []]);
    }

    #placeOf(element) {
        const known = this.#places.get(element);
        if (known)
            return known;
        const around = this.#placeOf(element.parentElement), style = getComputedStyle(element);
        // A quote may be folded, and opened later.
        const cutsOff = style.overflow !== 'visible' && !HAS_NO_EDGE.test(style.display) && !element.hasAttribute('data-quoted');
        const box = cutsOff && element.getBoundingClientRect();
        const place = {
            grounds: groundsOf(style, around.grounds),
            opacity: around.opacity * style.opacity,
            room: box ? withWhatScrolls(around.room ? overlap(box, around.room) : box, element, style) : around.room,
            display: style.display,
            lifted: isLifted(style, around) ? element : around.lifted,
            covers: style.visibility === 'visible' && style.opacity > 1 - LEAST_OPACITY && !!groundsOf(style),
        };
        this.#places.set(element, place);
        return place;
    }
}
