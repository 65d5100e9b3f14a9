// Who reads in the middle of a mail goes on at the same words when the window becomes narrower or wider.

function isReadFromItsMiddle({element, isEndless}) {
    const {top, bottom} = element.getBoundingClientRect();
    return top < 0 && bottom > 0 && !isEndless;
}

// What stands at the upper edge of the window, as the mail was before the window changed: a letter or else an element, and
// how much of its height has been passed.
function placeAtTheTop(frame) {
    frame.element.style.width = `${frame.width}px`;
    const content = frame.element.contentDocument, point = [frame.width / 2, -frame.element.getBoundingClientRect().top];
    const element = Document.prototype.elementFromPoint.apply(content, point);
    const letter = element?.localName !== 'img' && Document.prototype.caretRangeFromPoint.apply(content, point);
    const box = [letter, element].find(box => box && box.getBoundingClientRect().height);
    const place = box && {box, passed: -topOf(frame, {box, passed: 0}) / heightOf(frame, box)};
    frame.element.style.width = '';
    return place;
}

const heightOf = (frame, box) => box.getBoundingClientRect().height * frame.zoom;

// From the upper edge of the window.
function topOf(frame, {box, passed}) {
    const top = box.getBoundingClientRect().top * frame.zoom;
    return frame.element.getBoundingClientRect().top + top + passed * heightOf(frame, box);
}

// They are looked for once for all the steps in which it does, or each would lose a line.
let reached;

export function keepPlace(frames) {
    if (reached?.scrolled !== scrollY) {
        const frame = frames.find(isReadFromItsMiddle);
        reached = frame && {frame, place: placeAtTheTop(frame)};
    }
    if (!reached?.place)
        return;
    for (const frame of frames)
        frame.fitWidth();
    scrollBy(0, topOf(reached.frame, reached.place));
    reached.scrolled = scrollY;
}

export function forgetPlace(frame) {
    if (reached?.frame === frame)
        reached = undefined;
}
