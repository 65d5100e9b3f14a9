// What of a mail's words is in sight. Its own sheet may hide some in many ways. The pages for printing and writing have this, too,
// and can't import it.

const LEAST_SIZE = 4, LEAST_ROOM = 4; // pixels
const LEAST_WINDOW = {width: 60, height: 20}; // of what scrolls
const LEAST_OPACITY = 0.1, LEAST_DIFFERENCE = 30; // of 255

const HAS_NO_EDGE = /^(inline|contents|table-(row|.*-group))$/; // a row doesn't cut off a cell that goes on below

const EYE = [0.3, 0.59, 0.11]; // how much of red, green and blue it sees

// As in "rgba(0, 0, 0, 0.5)". On an unknown ground, only what covers it is known.
function mix(color, ground) {
    const [red, green, blue, cover = 1] = color.match(/[\d.]+/g)?.map(Number) ?? [0, 0, 0, 0];
    return cover === 1 ? [red, green, blue] : ground && [red, green, blue].map((value, i) => value * cover + ground[i] * (1 - cover));
}

const differ = (one, other) => Math.hypot(...EYE.map((share, i) => Math.sqrt(share) * (one[i] - other[i]))) >= LEAST_DIFFERENCE;

const overlap = (one, other) => ({left: Math.max(one.left, other.left), right: Math.min(one.right, other.right),
                                  top: Math.max(one.top, other.top), bottom: Math.min(one.bottom, other.bottom)});

const hasRoom = ({left, right, top, bottom}) => right - left >= LEAST_ROOM && bottom - top >= LEAST_ROOM;

// Who copies a wide table means its last columns, too. In a smaller window, nobody would look for more.
function withWhatScrolls({left, right, top, bottom}, element, {overflowX, overflowY, direction}) {
    const isWindow = right - left >= LEAST_WINDOW.width && bottom - top >= LEAST_WINDOW.height;
    const scrolls = overflow => isWindow && ['auto', 'scroll'].includes(overflow);
    if (scrolls(overflowX))
        [left, right] = direction === 'rtl' ? [-Infinity, right - element.scrollLeft] : [left - element.scrollLeft, Infinity];
    if (scrolls(overflowY))
        [top, bottom] = [top - element.scrollTop, Infinity];
    return {left, right, top, bottom};
}

function textsIn(body) {
    const walker = document.createTreeWalker(body, NodeFilter.SHOW_TEXT), texts = [];
    while (walker.nextNode())
        texts.push(walker.currentNode);
    return texts.filter(text => text.data.trim() && text.parentElement.localName !== 'style');
}

// Of the moment in which it is made.
class Sight {
    #places = new Map; // by element: the ground, how much shines through, and the room that cuts off what is beyond

    // A page without a ground of its own shows a mail without colours. Where a mail `pullsOut` words by a negative margin, nobody
    // can scroll to those at the top, or at the side that it reads from.
    constructor(body, pullsOut) {
        const root = body.parentElement, {left, top} = body.getBoundingClientRect(); // the body may be shrunk, and its words with it
        const room = pullsOut && {left: root.dir === 'rtl' ? -Infinity : left, right: Infinity, top, bottom: Infinity};
        this.#places.set(body, {ground: mix(getComputedStyle(root).backgroundColor), opacity: 1, room});
    }

    shows(text) {
        const element = text.parentElement, {fontSize, color, textShadow} = getComputedStyle(element);
        const {ground, opacity, room} = this.#placeOf(element);
        if (parseFloat(fontSize) < LEAST_SIZE || opacity < LEAST_OPACITY || (ground && textShadow === 'none' && !differ(mix(color, ground), ground)))
            return false;
        if (!room)
            return true;
        const range = text.ownerDocument.createRange();
        range.selectNodeContents(text);
        const box = range.getBoundingClientRect();
        return !hasRoom(box) || hasRoom(overlap(box, room));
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
            ground: style.backgroundImage === 'none' ? mix(style.backgroundColor, around.ground) : undefined,
            opacity: around.opacity * style.opacity,
            room: box ? withWhatScrolls(around.room ? overlap(box, around.room) : box, element, style) : around.room,
        };
        this.#places.set(element, place);
        return place;
    }
}

// There are more ways to hide digits, and some are ways to show them later. Only what is taken away leaves them out. The engine
// writes it after the event. Returns what gives them back, which also happens by itself soon.
function holdBackUnseen(body, selection, pullsOut, isMeant = () => true) {
    const sight = new Sight(body, pullsOut), {anchorNode, anchorOffset, focusNode, focusOffset} = selection;
    const unseen = textsIn(body).filter(text => selection.containsNode(text, true) && isMeant(text) && !sight.shows(text))
        .map(text => ({text, words: text.data}));
    for (const {text} of unseen)
        text.data = '';
    const giveBack = () => {
        const isMoved = unseen.some(({text}) => text === anchorNode || text === focusNode);
        for (const {text, words} of unseen.splice(0))
            text.data = words;
        if (isMoved) // else the engine may know better than it tells how far all of a mail goes
            selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
    };
    setTimeout(giveBack);
    return giveBack;
}
