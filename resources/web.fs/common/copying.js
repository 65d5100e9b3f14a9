// What a person copies or drags out of the page: what they have seen, as it would stand on paper.

import {el} from './dom.js';
import {pixelsOf} from './pictures.js';

<!--#include common/marked.js-->

const MOST_COPIED = {pictures: 100, pixels: 100_000_000}; // at once, as the person waits for them
const MOST_PIXELS = 4_000_000; // of a picture that is copied with the text around it
const PHOTO = 1_000_000; // pixels from which on it would be many times as large without loss

// The selection names also what can't be marked, as the letter that stands for a person's picture.
function markedWords() {
    const unmarked = [...document.querySelectorAll('body *')].filter(element => getComputedStyle(element).userSelect === 'none');
    const hide = value => unmarked.forEach(({style}) => { style.visibility = value; });
    hide('hidden');
    const words = String(getSelection()).trim();
    hide('');
    return words;
}

// What stands beside the mails is copied as plain words. In a letter, it would stand on the dark ground of its look.
addEventListener('copy', event => {
    const words = !event.defaultPrevented && !event.target.matches?.('textarea, input') && markedWords();
    if (!words)
        return;
    event.preventDefault();
    event.clipboardData.setData('text/plain', words);
});
addEventListener('dragstart', ({dataTransfer}) => dataTransfer.clearData('text/html'));

// Who drags the number of an account away or pastes it with the middle button shall get it without digits that have no
// size. At another width they may have one, so this gives the texts with their words for the next time.
export function takeOutUnseen(body, former) {
    for (const [text, words] of former)
        text.data = words;
    const unseen = textsIn(body).filter(text => parseFloat(getComputedStyle(text.parentElement).fontSize) < 1)
        .map(text => [text, text.data]);
    for (const [text] of unseen)
        text.data = '';
    return unseen;
}

function contentOf(picture) {
    const scale = Math.min(1, Math.sqrt(MOST_PIXELS / pixelsOf(picture))), isPhoto = pixelsOf(picture) > PHOTO;
    const width = Math.ceil(picture.naturalWidth * scale), height = Math.ceil(picture.naturalHeight * scale);
    const canvas = el('canvas', {width, height}), context = canvas.getContext('2d');
    if (isPhoto) { // its format knows no transparency
        context.fillStyle = 'white';
        context.fillRect(0, 0, width, height);
    }
    context.drawImage(picture, 0, 0, width, height);
    return canvas.toDataURL(isPhoto ? 'image/jpeg' : 'image/png');
}

// No other mail may show the parts of this one, so their addresses give way to what they show until the engine has
// copied the selection, which it does after the event.
function lendPictures(body, selection) {
    const pictures = [...body.querySelectorAll('img[src^="cid:"]')]
        .filter(picture => picture.naturalWidth && selection.containsNode(picture)).slice(0, MOST_COPIED.pictures);
    let room = MOST_COPIED.pixels;
    for (const picture of pictures.filter(picture => (room -= pixelsOf(picture)) >= 0)) {
        const address = picture.getAttribute('src');
        picture.src = contentOf(picture);
        setTimeout(() => { picture.src = address; });
    }
}

// In a letter, nobody would see the pale words of a dark look.
function writeAsOnPaper(body) {
    body.style.color = 'var(--paper_text)';
    requestAnimationFrame(() => { body.style.color = ''; });
}

// The engine has written them before it tells of the drag.
function dragAsOnPaper(body, data) {
    const pale = `color: ${getComputedStyle(body).color}`, words = data.getData('text/html');
    if (words.includes(pale))
        data.setData('text/html', words.replaceAll(pale, `color: ${body.parentElement.style.getPropertyValue('--paper_text')}`));
}

function withoutSubstitutes(html) {
    const copy = el('template', {innerHTML: html}); // it loads nothing
    substitutesIn(copy.content).forEach(removeSubstitute);
    return copy.innerHTML;
}

// As the engine writes them, but the selection itself names no picture, and so no emoji that is one.
function wordsWithEmoji(body, selection) {
    const emoji = [...body.querySelectorAll('img[alt]')].filter(picture => EMOJI.test(picture.alt) && selection.containsNode(picture));
    const texts = emoji.map(picture => picture.parentNode.insertBefore(new Text(picture.alt), picture));
    const words = String(selection).replaceAll('\xa0', ' ');
    texts.forEach(text => text.remove());
    return words;
}

// The engine has written all of it, and only it can write the styles.
function dragAsSeen(body, selection, pullsOut, data) {
    const marked = String(selection);
    const hasSubstitutes = substitutesIn(body).some(picture => selection.containsNode(picture, true));
    markSeen(body, selection, pullsOut);
    const isWhole = String(selection) === marked;
    if (isWhole && !hasSubstitutes)
        return;
    const html = isWhole && withoutSubstitutes(data.getData('text/html'));
    data.clearData('text/html');
    if (html)
        data.setData('text/html', html);
    data.setData('text/plain', wordsWithEmoji(body, selection));
}

export function watchCopying(frame, body, {pullsOut}) {
    const root = body.parentElement;
    root.addEventListener('copy', () => {
        const selection = frame.contentWindow.getSelection();
        root.classList.add('copied');
        setTimeout(() => root.classList.remove('copied'));
        lendPictures(body, selection);
        markSeen(body, selection, pullsOut);
        writeAsOnPaper(body);
    });
    onMarked(root, frame.contentWindow, selection => markSeen(body, selection, pullsOut));
    root.addEventListener('dragstart', ({dataTransfer}) => {
        dragAsOnPaper(body, dataTransfer);
        if (!dataTransfer.types.includes('text/uri-list')) // as a link or a picture has it
            dragAsSeen(body, frame.contentWindow.getSelection(), pullsOut, dataTransfer);
    });
}
