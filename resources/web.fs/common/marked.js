// What goes along when the person marks, copies or drags words of a mail. The pages for printing and writing have this, too, and
// can't import it.

<!--#include common/sight.js-->

const endsOf = ({anchorNode, anchorOffset, focusNode, focusOffset}) => [anchorNode, anchorOffset, focusNode, focusOffset];

let bringBack = () => {};

// The engine copies the text that stands for a picture, too. Mails write emoji so, but also what nobody sees.
const EMOJI = /^[\p{Extended_Pictographic}\p{Emoji_Modifier}\p{Regional_Indicator}\u{e0020}-\u{e007f}\u200d\ufe0f]+$/u;

// Where a picture has no such text, the engine takes its title.
const substituteOf = picture => picture.getAttribute('alt') ?? picture.title;
const removeSubstitute = picture => ['alt', 'title'].forEach(name => picture.removeAttribute(name));

const substitutesIn = place => [...place.querySelectorAll('img:is([alt], [title])')]
    .filter(picture => substituteOf(picture) && !EMOJI.test(substituteOf(picture)));

function holdBackSubstitutes(body, selection, isMeant) {
    for (const picture of substitutesIn(body)) {
        const {alt, title} = picture.attributes;
        if (!selection.containsNode(picture, true) || !isMeant(picture))
            continue;
        removeSubstitute(picture);
        setTimeout(() => [alt, title].forEach(words => words && picture.setAttributeNode(words)));
    }
}

// There are more ways to hide digits, and some are ways to show them later. Only what is taken away leaves them out. Answers
// whether there are any.
function holdBackUnseen(body, selection, pullsOut, isMeant = () => true) {
    bringBack(); // what the person does comes before any timer
    holdBackSubstitutes(body, selection, isMeant);
    const marked = endsOf(selection), all = textsIn(body), isTaken = text => selection.containsNode(text, true) && isMeant(text);
    const first = all.findIndex(isTaken), last = all.findLastIndex(isTaken);
    if (first < 0)
        return false;
    const texts = all.slice(first, last + 2); // the next one may lie over the last
    const unseen = new Sight(body, pullsOut).unseenIn(texts).map((parts, i) => ({text: texts[i], words: texts[i].data, parts}))
        .filter(({text, parts}, i) => parts.length && first + i <= last && isMeant(text));
    if (!unseen.length)
        return false;
    for (const {text, parts} of unseen)
        for (const [start, end] of [...parts].reverse())
            text.deleteData(start, end - start);
    const left = endsOf(selection), isLeft = ends => ends.every((end, i) => end === left[i]);
    bringBack = () => {
        bringBack = () => {};
        const isStillMarked = isLeft(endsOf(selection));
        for (const {text, words, parts} of unseen)
            for (const [start, end] of parts)
                text.insertData(start, words.slice(start, end));
        if (isStillMarked && !isLeft(marked)) // of a whole text, the engine may have marked more than it tells
            selection.setBaseAndExtent(...marked);
    };
    setTimeout(() => bringBack());
    return true;
}

// Or the engine would go on giving to X11, for the middle button, what was marked before.
function markSeen(body, selection, pullsOut, isMeant) {
    if (!holdBackUnseen(body, selection, pullsOut, isMeant))
        return;
    const ends = endsOf(selection);
    selection.removeAllRanges();
    selection.setBaseAndExtent(...ends);
}

// By the mouse, or by keys that are held for it. Who types capital letters holds them, too.
function onMarked(place, view, tell) {
    const look = () => {
        const selection = view.getSelection();
        if (!selection.isCollapsed)
            tell(selection);
    };
    place.addEventListener('mouseup', ({button}) => { button || look(); });
    place.addEventListener('keyup', ({key}) => { /^(Shift|Control|Meta)$/.test(key) && look(); });
}
