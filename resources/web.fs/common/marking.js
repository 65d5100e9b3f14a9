// Marks words in a mail's frame from outside of it.

import {member} from './dom.js';

// Beside the mails, "select all" would mark the page around them, and what stands in a frame isn't copied with that.
document.addEventListener('keydown', event => {
    const isMeant = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'a' && !event.target.matches('textarea, input');
    const frame = isMeant && [...document.querySelectorAll('iframe')].findLast(one => one.offsetHeight);
    if (!frame)
        return;
    event.preventDefault();
    frame.contentWindow.focus();
    frame.contentWindow.getSelection().selectAllChildren(member(frame.contentDocument, 'body'));
});

function isBeside(frame, {target, clientX, clientY}) {
    const {top, bottom} = frame.getBoundingClientRect(), isOnScrollBar = clientX >= document.documentElement.clientWidth;
    return !isOnScrollBar && target.contains(frame) && clientY >= top && clientY < bottom;
}

function markFrom(frame, event) {
    const selection = frame.contentWindow.getSelection(), start = caretAt(frame, event), drag = new AbortController;
    if (!start)
        return;
    event.preventDefault();
    getSelection().removeAllRanges();
    frame.contentWindow.focus();
    selection.collapse(start.startContainer, start.startOffset);
    frame.style.pointerEvents = 'none'; // or the mouse's way would be lost in the frame
    const end = () => {
        frame.style.pointerEvents = '';
        drag.abort();
    };
    addEventListener('mouseup', () => {
        end();
        member(frame.contentDocument, 'body').dispatchEvent(new MouseEvent('mouseup', {bubbles: true})); // as if it had ended there
    }, {signal: drag.signal});
    addEventListener('mousemove', event => {
        if (!(event.buttons & 1)) // it was let go elsewhere
            return end();
        const reached = caretAt(frame, event);
        if (reached)
            selection.extend(reached.startContainer, reached.startOffset);
    }, {signal: drag.signal});
}

// The nearest to the mouse.
function caretAt(frame, {clientX, clientY}) {
    const {left, top, width, height} = frame.getBoundingClientRect();
    const within = (place, size) => Math.min(Math.max(place, 0), size - 1);
    return Document.prototype.caretRangeFromPoint.call(frame.contentDocument, within(clientX - left, width), within(clientY - top, height));
}

// Who marks words from the beginning of a line presses the button beside them as often as not, and so beside the frame.
export function markFromBeside(event, frames) {
    const frame = event.button === 0 && frames.find(frame => isBeside(frame, event));
    if (frame)
        markFrom(frame, event);
}
