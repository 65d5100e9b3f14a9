// What others read below an answer must be the words that the person has answered. A quoted mail is cut off at the edges of its place,
// and many programs drop its sheet.

import {Sight, textsIn} from './sight.js';
import {marginOf} from './styles.js';

const MOST_COMPARED = 3000; // texts; of more, it would take too long to tell
const FAR = 40; // pixels, over which nobody reads on
const UNREAD = /[^\p{L}\p{N}\p{P}\p{S}]+/gu, FROM_RIGHT = /[\u0590-\u08ff\ufb1d-\ufefc]/;

// Whether one comes from a later text to this one, or from its own last letter to the first.
function isReadBefore(later, text) {
    const {last} = later, {first, box} = text;
    if (Math.abs(last.top - first.top) < first.height / 2)
        return last.left < first.left && (later === text || first.left - last.right < FAR);
    return later.box.bottom <= box.top && Math.min(later.box.right, box.right) > Math.max(later.box.left, box.left);
}

// Whether their digits are read as one number.
const joinNumbers = ({last, words: former}, {first, words}) => /\d[.,']?$/.test(former) && /^\s*[.,']?\d/.test(words) &&
    Math.abs(last.top - first.top) < first.height / 2 && Math.abs(first.left - last.right) < 2;

// A picture that only keeps words apart. A sheet may give it any size.
const isSpacer = ({naturalWidth, naturalHeight}) => naturalWidth && Math.min(naturalWidth, naturalHeight) < 4;

// Without blanks, and with signs for what is read in another way or order.
function wordsIn(body, texts, sight) {
    const range = new Range;
    const boxOf = (text, start = 0, end = text.length) => (range.setStart(text, start), range.setEnd(text, end), range.getBoundingClientRect().toJSON());
    const isDrawn = text => (range.selectNodeContents(text), range.getClientRects().length) && getComputedStyle(text.parentElement).visibility === 'visible';
    const seen = texts.filter(text => isDrawn(text) && sight.shows(text)).map(text => {
        const {data} = text, ends = FROM_RIGHT.test(data) ? [] : [data.search(/\S/), data.trimEnd().length - 1];
        const [first = {}, last = {}] = ends.map(at => boxOf(text, at, at + 1));
        return {first, last, box: boxOf(text), words: sight.waysOf(text) + data.replace(UNREAD, '')};
    });
    const orderOf = (text, i) => (seen.slice(i).some(later => isReadBefore(later, text)) ? '\t' : '') + (i && joinNumbers(seen[i - 1], text) ? '\f' : '');
    const pictures = [...body.querySelectorAll('img')].filter(picture => !isSpacer(picture));
    return pictures.map(picture => sight.showsPicture(picture) && getComputedStyle(picture).visibility) +
        seen.map((text, i) => orderOf(text, i) + text.words).join('');
}

// `margin` is the room, in pixels, that the words need at the left. A title that is hidden above the text is read above it anyway.
export function lookOfQuote(body, {pullsOut}, title) {
    const sheet = body.querySelector('style')?.sheet, texts = textsIn(body).filter(({data}) => data.replace(UNREAD, ''));
    if (texts.length > MOST_COMPARED)
        return {saysOther: true};
    const {style} = body, former = style.paddingLeft, here = wordsIn(body, texts, new Sight(body, pullsOut));
    const isSame = () => [here, title.replace(UNREAD, '') + here].includes(wordsIn(body, texts, new Sight(body, pullsOut, true)));
    // It would be fetched while the sheet is off, and tell the sender of the answer.
    const hidesPicture = [...body.querySelectorAll('[style*="url("], [background]:not(img)')].some(element => !element.getClientRects().length);
    let margin = parseFloat(former) || 0, saysOther = !isSame() || !!(sheet && hidesPicture);
    if (sheet && !saysOther) {
        sheet.disabled = true;
        style.paddingLeft = '';
        margin = Math.max(margin, pullsOut && marginOf(body));
        style.paddingLeft = `${margin}px`;
        saysOther = !isSame();
        style.paddingLeft = former;
        sheet.disabled = false;
    }
    return {margin: Math.ceil(margin), saysOther};
}
