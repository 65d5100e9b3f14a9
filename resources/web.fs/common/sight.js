// What of a mail's words is in sight. Its own sheet may hide some in many ways.

<!--#include common/colors.js-->

const LEAST_SIZE = 4, LEAST_ROOM = 4; // pixels
const LEAST_SPACING = -0.25; // of the letters' size: below it they lie on one another, and a sentence looks like a full stop
const LEAST_OPACITY = 0.1;
const LEAST_PART = 0.4; // of a letter: one that is cut in half can be read
const SPOTS = [0.1, 0.3, 0.5, 0.7, 0.9].flatMap((x, i, places) => places.map(y => [x, y])); // of a letter's box
const BELONGS_TO_LETTER = /[\p{M}\u200d\udc00-\udfff]/u; // before it
const LEAST_WINDOW = {width: 60, height: 20}; // of what scrolls
const PATIENCE = 5000; // milliseconds, which no honest mail needs, not even on a slow computer. Words count as unseen then
const PATIENCE_WITH_COVERS = 500; // a table of 20,000 cells needs 25

const HAS_NO_EDGE = /^(inline|contents|table-(row|.*-group))$/; // a row doesn't cut off a cell that goes on below

const EVERYWHERE = {left: -Infinity, right: Infinity, top: -Infinity, bottom: Infinity};

const overlap = (one, other) => ({left: Math.max(one.left, other.left), right: Math.min(one.right, other.right),
                                  top: Math.max(one.top, other.top), bottom: Math.min(one.bottom, other.bottom)});

const meet = (one, other) => one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom;

const contains = (one, other) => one.left <= other.left && other.right <= one.right && one.top <= other.top && other.bottom <= one.bottom;

const hasRoom = ({left, right, top, bottom}) => right - left >= LEAST_ROOM && bottom - top >= LEAST_ROOM;

const holds = ({left, right, top, bottom}, [x, y]) => left <= x && x <= right && top <= y && y <= bottom;

// Whether nobody sees the letters in a box that may reach out of its `room`, or below `covers` where it is `shown`. Answers nothing
// where that differs from letter to letter.
function isUnseen(box, isLetter, {room, shown, covers, fontSize}) {
    const inside = overlap(box, room), open = overlap(box, shown), heightOf = ({top, bottom}) => bottom - top;
    const near = covers.filter(cover => meet(open, cover)).map(cover => overlap(open, cover));
    const lost = near.reduce((sum, cover) => sum + heightOf(cover), box.height - heightOf(inside));
    if (box.width - (inside.right - inside.left) <= 1 && lost <= fontSize / 2) // a line can be lower than its letters
        return false;
    if (near.some(cover => contains(cover, inside)))
        return true;
    if (!isLetter)
        return hasRoom(inside) ? undefined : true;
    const seen = SPOTS.map(([x, y]) => [box.left + x * box.width, box.top + y * box.height])
        .filter(spot => holds(inside, spot) && !near.some(cover => holds(cover, spot)));
    return seen.length < SPOTS.length * LEAST_PART;
}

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

const ruler = document.createRange(); // the only one, as the engine adapts each to every change of a text

const rangeOf = text => {
    ruler.selectNodeContents(text);
    return ruler;
};

const boxOf = text => copyOf(rangeOf(text).getBoundingClientRect());
const linesOf = text => [...rangeOf(text).getClientRects()];

// As letters on one line. In most fonts, the box of large ones reaches far into the line above.
const isMostlyUnder = (box, other) => {
    const {left, right} = overlap(box, other), centre = ({top, bottom}) => (top + bottom) / 2;
    return right - left > box.width / 2 && Math.abs(centre(box) - centre(other)) < Math.max(box.height / 2, other.height / 4);
};

// No mail can give a box a position; only the head of a forwarded one gets it. So the engine paints first the grounds of blocks,
// then the lines with what stands in them, and last what is raised.
const RAISES = ['transform', 'perspective', 'filter', 'backdropFilter', 'clipPath'], ARRANGES = /flex|grid|-box/;

const isRaised = style => style.opacity !== '1' || style.position !== 'static' || RAISES.some(property => style[property] !== 'none');

const isPicture = ({localName}) => localName === 'img';

const standsInLine = (element, {display, float}, around) =>
    display.startsWith('inline') || float !== 'none' || ARRANGES.test(around.display) || isPicture(element);

const HIDES = /rgb\(|url\(|, 0\.[5-9]\d*\)/; // a colour through which nobody reads, or a picture
const HAS_THICK_EDGE = /([4-9]|\d\d)(\.\d+)?px/;

const hasGround = (element, {backgroundColor, backgroundImage, borderImageSource, borderWidth, borderColor}) =>
    isPicture(element) || HIDES.test([backgroundColor, backgroundImage, borderImageSource]) ||
    (HAS_THICK_EDGE.test(borderWidth) && HIDES.test(borderColor));

// As in "rgb(255, 255, 255) 0px -24px 0px 2px".
const SHADOW = /(?:rgb\([^)]*|, 0\.[5-9]\d*)\) (\S+)px (\S+)px \S+px(?: (\S+)px)?(?=,|$)/g;

const shadowsOf = ({left, right, top, bottom}, shadows) => [...shadows.matchAll(SHADOW)].map(([, ...lengths]) => {
    const [x, y, spread] = lengths.map(length => Number(length ?? 0));
    return {left: left + x - spread, right: right + x + spread, top: top + y - spread, bottom: bottom + y + spread};
});

// By a line that is as thick as the letters.
const strikesOut = ({textDecorationLine, textDecorationThickness, fontSize}) => textDecorationLine.includes('line-through') &&
    /\d/.test(textDecorationThickness) && !(parseFloat(textDecorationThickness) < parseFloat(fontSize) / 4);

function nodesIn(body, kinds = NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT) {
    const walker = document.createTreeWalker(body, kinds), nodes = [];
    while (walker.nextNode())
        nodes.push(walker.currentNode);
    return nodes;
}

const textsIn = body => nodesIn(body, NodeFilter.SHOW_TEXT)
    .filter(text => text.data.trim() && text.parentElement.localName !== 'style');

const wholeOf = text => [[0, text.length]];
const isWhole = (parts, text) => String(parts) === String(wholeOf(text));

// Of the moment in which it is made.
class Sight {
    #body;
    #patience = PATIENCE;
    #pictures; // their boxes
    // By element: the grounds, how much shines through, whether its words are struck out, the room that cuts off what is beyond, the
    // part of it that one sees without scrolling, how it arranges what it holds, and what brings it into a line and raises it.
    #places = new Map;

    // A page without a ground of its own shows a mail without colours. Where a mail `pullsOut` words by a negative margin, nobody
    // can scroll to those at the top, or at the side that it reads from.
    constructor(body, pullsOut) {
        const root = body.parentElement, {left, top} = body.getBoundingClientRect(); // the body may be shrunk, and its words with it
        const room = pullsOut ? {...EVERYWHERE, left: root.dir === 'rtl' ? -Infinity : left, top} : EVERYWHERE;
        this.#body = body;
        this.#places.set(body, {grounds: lay([getComputedStyle(root).backgroundColor]), opacity: 1, room, shown: EVERYWHERE});
    }

    // What nobody sees of each of these texts, as pairs of offsets.
    unseenIn(texts) {
        const words = texts.map(text => ({text, box: boxOf(text), covers: []}));
        const unseen = words.map(({text, box}) => this.#isLost(text, box) ? wholeOf(text) : this.#partsOf(text, []));
        this.#findCovers(words.filter(({text}, i) => !isWhole(unseen[i], text)));
        words.forEach(({text, covers}, i) => {
            if (covers.length)
                unseen[i] = this.#partsOf(text, covers);
        });
        // Letters that margins pull together look like a full stop.
        const isBelowNext = ({text, box}, next) => meet(box, next.box) && isMostlyUnder(linesOf(text).at(-1), linesOf(next.text)[0]);
        const isSpeck = i => unseen[i + 1]?.length === 0 && isBelowNext(words[i], words[i + 1]);
        return unseen.map((parts, i) => isSpeck(i) ? wholeOf(texts[i]) : parts);
    }

    #isLost({parentElement}, box) {
        const {fontSize, letterSpacing, color, textShadow} = getComputedStyle(parentElement), size = parseFloat(fontSize);
        const {grounds, opacity, isStruckOut} = this.#placeOf(parentElement);
        return size < LEAST_SIZE || parseFloat(letterSpacing) < size * LEAST_SPACING || opacity < LEAST_OPACITY || isStruckOut ||
            ([color, ...textShadow.match(OUTLINE) ?? []].every(ink => isLostOn(grounds, ink, opacity)) && !this.#isOnPicture(box));
    }

    // Some letters have their headline there, pulled up by a margin.
    #isOnPicture({left, right, top, bottom}) {
        this.#pictures ??= [...this.#body.querySelectorAll('img')].map(picture => copyOf(picture.getBoundingClientRect()));
        return this.#pictures.some(picture => holds(picture, [(left + right) / 2, (top + bottom) / 2]));
    }

    // Looks at halves of the text, and at halves of these, until each part is seen or not.
    #partsOf(text, covers) {
        const fontSize = parseFloat(getComputedStyle(text.parentElement).fontSize);
        const place = {...this.#placeOf(text.parentElement), covers, fontSize};
        const parts = [], began = performance.now();
        const look = (start, end) => {
            ruler.setStart(text, start);
            ruler.setEnd(text, end);
            const box = ruler.getBoundingClientRect();
            let middle = (start + end) >> 1;
            while (middle < end && BELONGS_TO_LETTER.test(text.data[middle]))
                ++middle;
            const answer = box.width > 0 && isUnseen(box, middle === start || middle === end, place);
            if (answer ?? performance.now() - began > this.#patience) {
                if (parts.at(-1)?.[1] === start)
                    parts.at(-1)[1] = end;
                else if (text.data.slice(start, end).trim()) // blanks part words
                    parts.push([start, end]);
            } else if (answer === undefined) {
                look(start, middle);
                look(middle, end);
            }
        };
        look(0, text.length);
        this.#patience -= performance.now() - began;
        return parts;
    }

    // Adds to the words what lies over them.
    #findCovers(words) {
        const nodes = nodesIn(this.#body), order = new Map(nodes.map((node, i) => [node, i]));
        const covers = nodes.flatMap((node, i) => this.#coversOf(node, i)).sort((one, other) => one.bottom - other.bottom);
        const sorted = [...words].sort((one, other) => one.box.top - other.box.top);
        const lowest = []; // how far down they reach until there
        for (const {box} of sorted)
            lowest.push(Math.max(box.bottom, lowest.at(-1) ?? box.bottom));
        const endTime = performance.now() + PATIENCE_WITH_COVERS;
        let end = 0;
        for (const cover of covers) {
            while (sorted[end]?.box.top < cover.bottom)
                ++end;
            for (let i = end; i-- && lowest[i] > cover.top;)
                if (meet(sorted[i].box, cover) && this.#isOver(cover, sorted[i].text, order.get(sorted[i].text)))
                    sorted[i].covers.push(cover);
            if (performance.now() > endTime)
                return words.forEach(word => { word.covers = [EVERYWHERE]; });
        }
        this.#patience = endTime - performance.now();
    }

    // The boxes of an element with a ground, or of words in the colour of theirs, and the shadows of either.
    #coversOf(node, order) {
        const isText = !node.localName, element = isText ? node.parentElement : node, style = getComputedStyle(element);
        const {grounds, opacity, lifted, raised} = this.#placeOf(element);
        if (!(isText || lifted) || style.visibility !== 'visible' || opacity < 1 - LEAST_OPACITY)
            return [];
        const hides = isText ? HIDES.test(style.color) && isLostOn(grounds, style.color) : hasGround(element, style);
        const shadows = isText ? style.textShadow : style.boxShadow;
        if (!hides && shadows === 'none')
            return [];
        const boxes = isText ? linesOf(node) : [...element.getClientRects()], {shown} = this.#placeOf(node.parentElement);
        return boxes.flatMap(box => [...hides ? [box] : [], ...shadowsOf(box, shadows)])
            .map(box => ({node, order, lifted: isText ? node : lifted, raised, ...overlap(box, shown)}));
    }

    #isOver({node, order, lifted, raised}, text, orderOfText) {
        const isApart = (element, other) => !!element && !element.contains(other);
        const isRaised = isApart(raised, text), isTextRaised = isApart(this.#placeOf(text.parentElement).raised, node);
        return isApart(lifted, text) && (isRaised === isTextRaised ? order > orderOfText : isRaised);
    }

    #placeOf(element) {
        const known = this.#places.get(element);
        if (known)
            return known;
        const around = this.#placeOf(element.parentElement), style = getComputedStyle(element);
        // A quote may be folded, and opened later.
        const cutsOff = style.overflow !== 'visible' && !HAS_NO_EDGE.test(style.display) && !element.hasAttribute('data-quoted');
        const box = cutsOff && copyOf(element.getBoundingClientRect()), raised = isRaised(style) ? element : around.raised;
        const place = {
            grounds: groundsOf(style, around.grounds),
            opacity: around.opacity * style.opacity,
            isStruckOut: around.isStruckOut || strikesOut(style),
            room: box ? withWhatScrolls(overlap(box, around.room), element, style) : around.room,
            shown: box ? overlap(box, around.shown) : around.shown,
            display: style.display,
            lifted: raised === element || standsInLine(element, style, around) ? element : around.lifted,
            raised,
        };
        this.#places.set(element, place);
        return place;
    }
}
