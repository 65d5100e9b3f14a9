// Turns the page by the space bar, Page Up and Page Down.

const SEEN_AGAIN = 40; // pixels of the page before, so that each line is seen whole

// By the space bar the engine scrolls only the frame that has the keyboard, and by any key it passes over the lines that are
// covered by what stays in its place, as the field for an answer. `text`: the window of a mail that scrolls in its own frame,
// which is much higher than what is seen of it.
export function turnPage(event, text = window) {
    const way = event.key === ' ' ? (event.shiftKey ? -1 : 1) : !event.shiftKey && {PageDown: 1, PageUp: -1}[event.key];
    if (!way || event.ctrlKey || event.altKey || event.metaKey)
        return;
    event.preventDefault();
    const covers = [...document.querySelectorAll('.reply, .correspondent')];
    const above = Math.max(0, text.frameElement?.getBoundingClientRect().top ?? 0);
    const page = covers.reduce((height, {offsetHeight}) => height - offsetHeight, innerHeight);
    const distanceIn = height => way * Math.max(height - SEEN_AGAIN, height / 2);
    if (above > page / 2) // or one would read it through a slit
        return scrollBy(0, Math.min(above, distanceIn(page)));
    const distance = distanceIn(page - above), before = text.scrollY;
    text.scrollBy(0, distance);
    if (text.scrollY === before)
        scrollBy(0, distance);
}

// A text that is longer than its field is turned itself.
const takesPageKeys = field => field.matches('input') || (field.matches('textarea') && field.scrollHeight > field.clientHeight);

document.addEventListener('keydown', event => {
    if (!event.defaultPrevented && (event.key === ' ' ? event.target === document.body : !takesPageKeys(event.target)))
        turnPage(event);
});
