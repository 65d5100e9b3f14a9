// The body of a mail, in a frame that runs no script and is as high as its content.

import {command} from './bridge.js';
import {el} from './dom.js';
import {destinationOf} from './links.js';
import {isPlainText, joinAddresses, linkAddresses, markClosingQuote} from './plaintext.js';
import {Sight} from './sight.js';
import {text} from './texts.js';

const SMALLEST_ZOOM = 0.6;
const SCROLL_BAR = 10;
const HIGHEST = 100_000; // what is higher scrolls in its own frame, so that the next mail stays within reach
const LONGEST = 1_500_000; // letters of a text that are shown unasked: the engine lays out about a million in a second
const LONGEST_JOINED = 150_000; // where many are put together, as in Thai, or are emoji, and cost ten times as much
const LONGEST_LINE = 300_000; // of plain text, as the engine looks for each line's direction
const LONGEST_WORD = 2_000; // that the engine lays out in time
// What joins letters or emoji to one sign, as the members of a family. A long row of them costs much more.
const JOINERS = '\\u094d\\u09cd\\u0a4d\\u0acd\\u0b4d\\u0c4d\\u0ccd\\u0d4d\\u0dca\\u1039\\u17d2\\u200d', JOINED = `(?:[^ \\t\\n${JOINERS}]{1,8}[${JOINERS}]+)`;
const ENDLESS_SIGN = new RegExp(`${JOINED}{21}`, 'u'), PIECE = new RegExp(`(${JOINED}{20}|[^ \\t\\n]{1000})`, 'u');
const MOST_COPIED = {pictures: 100, pixels: 100_000_000}; // at once, as the person waits for them
const MOST_PIXELS = 4_000_000; // of a picture that is copied with the text around it
const PHOTO = 1_000_000; // pixels from which on it would be many times as large without loss
const LARGEST_ASIDE = 60_000_000; // pixels that the engine unpacks beside the drawing
const WIDEST_MARGIN = 100; // pixels; what a mail pulls out further isn't meant to be seen
const WIDEST_PAGE = 800; // pixels; what a box cuts off even then isn't meant to be seen
const SEEN_AGAIN = 40; // pixels of the page before, so that each line is seen whole
const LOOK_VALUES = ['scheme', 'text', 'link', 'gray5', 'mark', 'paper', 'paper_text', 'font_family', 'font_body'];

// Unlike what is not displayed, it has loaded its pictures. So its sender can't learn that it was opened, perhaps for a
// word that the person has searched for.
const HIDDEN = ['position: absolute', 'width: 100%', 'height: 0', 'margin: 0', 'padding: 0', 'border: none', 'overflow: hidden',
                'contain: strict', 'visibility: hidden', 'pointer-events: none'].map(rule => `${rule} !important;`).join(' ');

// Without the base a click on a link would empty the frame. The policy is narrower than the page's: a picture of the
// web could redirect to an avatar, and its size would tell the sender whom the reader knows.
const START = `<!DOCTYPE html><base target="_blank"><meta name="referrer" content="no-referrer">
    <meta http-equiv="Content-Security-Policy" content="img-src http: https: data: cid:"><style>
    html { overflow: auto hidden; color-scheme: var(--scheme); }
    html.endless { overflow-y: auto; }
    body { display: flow-root; margin: 0; color: var(--text); font: var(--font_body); line-height: 1.57; overflow-wrap: break-word; }
    :where(.zorvan-mail:not([dir])) { direction: ltr; }
    :where(html:not(.paper) a[href]) { color: var(--link); }
    :where(html:not(.paper) .zorvan-mail > :first-child) { margin-top: 0; }
    :where(html:not(.paper) .zorvan-mail > :last-child) { margin-bottom: 0; }
    :where(blockquote[type=cite]) { margin: 0; padding-inline-start: 12px; border-inline-start: 2px solid var(--gray5); }
    html.paper { color-scheme: light; background: var(--paper); }
    html.paper body { color: var(--paper_text); line-height: normal; }
    html.plain body, pre, code, tt, kbd, samp { font-variant-ligatures: none; }
    html.plain body { white-space: pre-wrap; overflow-wrap: anywhere; unicode-bidi: plaintext; }
    html:not(.quote) [data-quoted] { ${HIDDEN} }
    pre { white-space: pre-wrap; }
    img { overflow: hidden; max-width: var(--width); }
    :not(td, td *) > img { max-width: 100%; }
    img[background] { max-width: var(--width) !important; }
    :not(td, td *) > img[background] { max-width: 100% !important; }
    img[target] { height: auto !important; }
    img[usemap][usemap] { max-width: none !important; } /* its links wouldn't move with it; the page shrinks instead */
    img[data-src] { visibility: hidden; }
    ::-webkit-scrollbar { height: ${SCROLL_BAR}px; }
    ::-webkit-scrollbar-thumb { border: 2px solid transparent; border-radius: 5px; background: var(--gray5) padding-box; }
    </style>`;

// Its sender would learn from the pictures that the address is read.
const FETCHES_NOTHING = '<meta http-equiv="Content-Security-Policy" content="img-src data: cid:">';

// A picture named "body" would stand in for the document's own member of that name.
const member = (document, name) => Reflect.get(Document.prototype, name, document);

export const hasOwnColors = html => !isPlainText(html) && /[\s;"{](?:(?:-webkit-text-fill-)?color|bgcolor|background(?:-color|-image)?)\s*[:=]/i.test(html);

// Whether a sheet asks which child an element is, or which one it follows. It would hide other words where the mail is quoted,
// as the pane alone has elements of its own in there.
const countsElements = root => /:(first|last|nth|only)|\+/.test(root.querySelector('style')?.textContent);

const isOfJoined = html => html.match(/[\u0900-\u1cff\u200d\ud83c-\ud83e]/g)?.length > LONGEST_JOINED / 4;
const hasEndlessLine = html => isPlainText(html) && html.split(/\n|<br>/).some(line => line.length > LONGEST_LINE);

function longestOf(html) {
    if (html.length <= LONGEST_JOINED)
        return LONGEST;
    return isOfJoined(html) ? LONGEST_JOINED : hasEndlessLine(html) ? LONGEST_LINE : LONGEST;
}

// Pictures within the text cost little, as does its style sheet, which stands last.
export const isTooLong = html => html.length > LONGEST_JOINED && html.replace(/"data:image[^"]*|<style>[^<]*/g, '').length > longestOf(html);

// Of what is too long; all else is whole.
export function beginningOf(html) {
    if (!isTooLong(html))
        return html;
    const longest = longestOf(html), tag = html.lastIndexOf('<', longest);
    const [sheet = ''] = /<style>[^<]*<\/style>/.exec(html) ?? []; // without it the mail would say other words
    return html.slice(0, tag > longest / 2 ? tag : longest) + sheet;
}

// The key of a mail's part, from its address.
function partOf(address) {
    try {
        return decodeURIComponent(address.slice('cid:'.length).split('#')[0]);
    } catch { // no address of a part
        return undefined;
    }
}

// What its sheet asks of the page that it is shown on: its width, whether it is paper, and so on. A font's name may read like that.
const conditionsIn = html => [...new Set([...html.slice(html.lastIndexOf('<style>')).matchAll(/"[^"]*"|@media ((?:"[^"]*"|[^{"])*)/g)].map(([, condition]) => condition).filter(Boolean))];

const pixelsOf = ({naturalWidth, naturalHeight}) => naturalWidth * naturalHeight;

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

// For each end of a line the engine reads a text from its last blank on: minutes for a long one in Thai, or for accents upon
// accents. Nobody sees or copies what lets it begin anew. A long paragraph in Chinese has no blanks either, and stays as it is.
function breakEndlessWords(root) {
    const isCounted = countsElements(root);
    const pause = () => isCounted ? '\u200b' : el('wbr');
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT), found = new Set;
    let run = [], length = 0; // the texts that the last word goes through, and its letters: tags don't end it
    while (walker.nextNode()) {
        const node = walker.currentNode, {data} = node, blank = data.search(/[ \t\n]/);
        if (node.parentNode.localName === 'style')
            continue;
        run.push(node);
        length += blank < 0 ? data.length : blank;
        if (length > LONGEST_WORD || ENDLESS_SIGN.test(data) || (data.length > LONGEST_WORD && data.split(/[ \t\n]/).some(word => word.length > LONGEST_WORD)))
            run.splice(0).forEach(part => found.add(part));
        if (blank >= 0) {
            run = [node];
            length = data.length - 1 - Math.max(...[' ', '\t', '\n'].map(sign => data.lastIndexOf(sign)));
        }
    }
    for (const node of found)
        node.replaceWith(pause(), ...node.data.split(PIECE).flatMap((piece, index) => index % 2 ? [piece, pause()] : piece));
}

const shownFrames = new Set;

// Whether the next mail may have to wait for the pictures of these.
export const mayHoldUpDrawing = () => [...shownFrames].some(frame => frame.mayHoldUpDrawing);

let look;

function readLook() {
    const values = getComputedStyle(document.documentElement);
    return LOOK_VALUES.map(name => [`--${name}`, values.getPropertyValue(`--${name}`)]);
}

addEventListener('lookchange', () => {
    look = undefined;
    for (const frame of shownFrames)
        frame.showLook();
});

// By a margin or an indent below zero.
const pullsOut = html => /(margin|indent)[^:;]{0,20}:[^;"<}]{0,100}- ?[\d.]/i.test(html);

// How much of its width a box doesn't show.
const missingIn = box => Math.max(0, box.scrollWidth - box.clientWidth - 1);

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

// By the space bar the engine scrolls only the frame that has the keyboard, and by any key it passes over the lines that are
// covered by what stays in its place, as the field for an answer.
function turnPage(event) {
    const way = event.key === ' ' ? (event.shiftKey ? -1 : 1) : !event.shiftKey && {PageDown: 1, PageUp: -1}[event.key];
    if (!way || event.ctrlKey || event.altKey || event.metaKey)
        return;
    event.preventDefault();
    const covers = [...document.querySelectorAll('.reply, .correspondent')];
    const inSight = covers.reduce((height, {offsetHeight}) => height - offsetHeight, innerHeight);
    scrollBy(0, way * Math.max(inSight - SEEN_AGAIN, inSight / 2));
}

// A text that is longer than its field is turned itself.
const takesPageKeys = field => field.matches('input') || (field.matches('textarea') && field.scrollHeight > field.clientHeight);

document.addEventListener('keydown', event => {
    if (!event.defaultPrevented && (event.key === ' ' ? event.target === document.body : !takesPageKeys(event.target)))
        turnPage(event);
});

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

// Who marks words from the beginning of a line presses the button beside them as often as not, and so beside the frame.
addEventListener('mousedown', event => {
    if (event.button === 0)
        [...shownFrames].find(frame => frame.isBeside(event))?.markFrom(event);
});

// Who reads in the middle of a mail goes on at the same words when the window becomes narrower or wider. They are looked for
// once for all the steps in which it does, or each would lose a line.
let reached;

addEventListener('resize', () => {
    if (reached?.scrolled !== scrollY) {
        const frame = [...shownFrames].find(frame => frame.isReadFromItsMiddle);
        reached = frame && {frame, place: frame.placeAtTheTop()};
    }
    if (!reached?.place)
        return;
    for (const frame of shownFrames)
        frame.fitWidth();
    scrollBy(0, reached.frame.topOf(reached.place));
    reached.scrolled = scrollY;
});

export class MailFrame {
    element = el('iframe', {sandbox: 'allow-same-origin allow-popups', title: text('mailText')});
    #root;
    #body;
    #width = 0;
    #isRestless = false;
    #watcher = new ResizeObserver(() => this.#fit());
    #found; // ranges
    #unseen = []; // texts, with their words
    #conditions;
    #hasBackground;
    #pullsOut;
    #cutsOff;
    #madeWhole = []; // boxes
    #hasNewPicture = false;
    #newPictures = [];
    #centres;
    #told;
    #turned = el('.turned');
    #marks = el('.marks');

    // `owner` tells apart the pictures of different accounts, which the browser would mix up. `told` hears which conditions
    // of the mail's sheet are met, at which width.
    constructor(parent, html, {owner, findKeywords, showsQuote, isSpam, told = () => {}}) {
        this.owner = owner;
        this.#conditions = conditionsIn(html);
        this.#hasBackground = /\burl\(|\bbackground=/i.test(html);
        this.#pullsOut = pullsOut(html);
        this.#cutsOff = /overflow/i.test(html);
        this.#centres = /(justify|align|place)-(content|items|self) ?:[^;"}]{0,20}center/i.test(html);
        this.#told = told;
        parent.append(this.element, this.#turned, this.#marks);
        this.#write(html, isSpam);
        this.#turned.hidden = this.#root.classList.contains('paper');
        if (!this.#body.querySelector('style')) // which could tell a word by the link before it
            linkAddresses(this.#body, this.#root.classList.contains('paper') ? 'inherit' : '');
        else if (!countsElements(this.#body))
            this.#linkJoinedTexts();
        breakEndlessWords(this.#body);
        if (!isPlainText(html))
            this.#takeOutUnseen();
        this.#prepareLinks();
        this.#found = findKeywords(this.#body);
        this.#root.classList.toggle('quote', showsQuote || this.#found.some(({startContainer}) => startContainer.parentElement.closest('[data-quoted]')));
        this.#startPictures();
        this.#root.addEventListener('click', event => this.#followLink(event));
        if (this.#found.length)
            this.element.contentWindow.addEventListener('scroll', () => this.#drawMarks());
        this.#root.addEventListener('keydown', event => this.#root.classList.contains('endless') || turnPage(event));
        this.#root.addEventListener('dblclick', event => this.#openPicture(event.target));
        this.#root.addEventListener('copy', () => {
            this.#lendPictures();
            this.#holdBackUnseen();
            this.#writeAsOnPaper();
            if (isSpam)
                this.#holdBackPictures();
        });
        this.#root.addEventListener('dragstart', event => {
            if (isSpam && this.#picturesTakenBy(event).length)
                event.preventDefault();
            else
                this.#dragAsOnPaper(event.dataTransfer);
        });
        this.#root.addEventListener('load', ({target}) => {
            this.#hasNewPicture = this.#cutsOff;
            if (this.#newPictures.push(target) === 1) // hundreds may come at once
                requestAnimationFrame(() => this.#keepShapes(this.#newPictures.splice(0)));
        }, true);
        this.#fit();
        this.#watcher.observe(this.#body);
        this.#watcher.observe(this.element);
        shownFrames.add(this);
    }

    remove() {
        shownFrames.delete(this);
        if (reached?.frame === this)
            reached = undefined;
        this.#watcher.disconnect();
        this.element.remove();
        this.#turned.remove();
        this.#marks.remove();
    }

    // What lies behind a text is always unpacked within the drawing.
    get mayHoldUpDrawing() {
        return this.#hasBackground || [...this.#body.querySelectorAll('img')].some(picture => pixelsOf(picture) > LARGEST_ASIDE);
    }

    get hasQuote() {
        return !!this.#body.querySelector('[data-quoted]');
    }

    get showsQuote() {
        return this.#root.classList.contains('quote');
    }

    toggleQuote() {
        this.#root.classList.toggle('quote');
        this.#width = 0;
        this.#fit();
    }

    showLook() {
        for (const [name, value] of look ??= readLook())
            this.#root.style.setProperty(name, value);
    }

    fitWidth() {
        if (this.element.clientWidth !== this.#width)
            this.#fit();
    }

    get isReadFromItsMiddle() {
        const {top, bottom} = this.element.getBoundingClientRect();
        return top < 0 && bottom > 0 && !this.#root.classList.contains('endless');
    }

    // What stands at the upper edge of the window, as the mail was before the window changed: a letter or else an element, and
    // how much of its height has been passed.
    placeAtTheTop() {
        this.element.style.width = `${this.#width}px`;
        const content = this.element.contentDocument, point = [this.#width / 2, -this.element.getBoundingClientRect().top];
        const element = Document.prototype.elementFromPoint.apply(content, point);
        const letter = element?.localName !== 'img' && Document.prototype.caretRangeFromPoint.apply(content, point);
        const box = [letter, element].find(box => box && box.getBoundingClientRect().height);
        const place = box && {box, passed: -this.topOf({box, passed: 0}) / this.#heightOf(box)};
        this.element.style.width = '';
        return place;
    }

    // From the upper edge of the window.
    topOf({box, passed}) {
        const top = box.getBoundingClientRect().top * (this.#body.style.zoom || 1);
        return this.element.getBoundingClientRect().top + top + passed * this.#heightOf(box);
    }

    #heightOf(box) {
        return box.getBoundingClientRect().height * (this.#body.style.zoom || 1);
    }

    isBeside({target, clientX, clientY}) {
        const {top, bottom} = this.element.getBoundingClientRect(), isOnScrollBar = clientX >= document.documentElement.clientWidth;
        return !isOnScrollBar && target.contains(this.element) && clientY >= top && clientY < bottom;
    }

    markFrom(event) {
        const selection = this.element.contentWindow.getSelection(), start = this.#caretAt(event), drag = new AbortController;
        if (!start)
            return;
        event.preventDefault();
        getSelection().removeAllRanges();
        this.element.contentWindow.focus();
        selection.collapse(start.startContainer, start.startOffset);
        this.element.style.pointerEvents = 'none'; // or the mouse's way would be lost in the frame
        const end = () => {
            this.element.style.pointerEvents = '';
            drag.abort();
        };
        addEventListener('mouseup', end, {signal: drag.signal});
        addEventListener('mousemove', event => {
            if (!(event.buttons & 1)) // it was let go elsewhere
                return end();
            const reached = this.#caretAt(event);
            if (reached)
                selection.extend(reached.startContainer, reached.startOffset);
        }, {signal: drag.signal});
    }

    // The nearest to the mouse.
    #caretAt({clientX, clientY}) {
        const {left, top, width, height} = this.element.getBoundingClientRect();
        const within = (place, size) => Math.min(Math.max(place, 0), size - 1);
        return Document.prototype.caretRangeFromPoint.call(this.element.contentDocument, within(clientX - left, width), within(clientY - top, height));
    }

    // A part of the mail has arrived. A new address makes the browser ask again for what it had not got.
    reloadPictures(cid) {
        const shows = address => partOf(address) === cid;
        for (const picture of this.#body.querySelectorAll('img[src^="cid:"]'))
            if (!picture.naturalWidth && shows(picture.getAttribute('src')))
                picture.src = `${picture.getAttribute('src')}.`;
        for (const element of this.#body.querySelectorAll('[background^="cid:"]'))
            if (shows(element.getAttribute('background')))
                element.setAttribute('background', `${element.getAttribute('background')}#`);
        for (const {style} of this.#body.querySelectorAll('[style*="cid:"]'))
            style.backgroundImage = style.backgroundImage.replace(/(?<=")cid:[^"]*/g, address => shows(address) ? `${address}#` : address);
    }

    #write(html, isSpam) {
        const isPlain = isPlainText(html);
        const content = this.element.contentDocument;
        content.write(START, isSpam ? FETCHES_NOTHING : '', '<body>', (isPlain ? markClosingQuote(joinAddresses(html)) : html).replace(/(<img\b[^<>]*?\s)src=/g, '$1data-src='));
        member(content, 'close').call(content);
        this.#root = member(content, 'documentElement');
        this.#body = member(content, 'body');
        this.#root.className = isPlain ? 'plain' : hasOwnColors(html) ? 'paper' : '';
        this.showLook();
    }

    // A quote has no such links, so what a sheet says of links must not hide an address here.
    #linkJoinedTexts() {
        const color = this.#root.classList.contains('paper') ? '-webkit-link' : 'var(--link)';
        for (const plain of this.#body.querySelectorAll('.plain-text')) {
            if (plain.querySelector(':not(br, [data-quoted])')) // a sheet could tell a word by the link before it
                continue;
            linkAddresses(plain);
            for (const link of plain.querySelectorAll('a'))
                link.style.cssText = `all: revert !important; color: ${color} !important`;
        }
    }

    // Not only when one is clicked on, or a style sheet could tell.
    #prepareLinks() {
        for (const link of this.#body.querySelectorAll('a[href], area[href]')) {
            link.target = '_blank';
            this.#tellWhereItLeads(link);
        }
    }

    // A sender's own tip could name another place.
    #tellWhereItLeads(link) {
        for (const element of link.querySelectorAll('[title]'))
            Element.prototype.removeAttribute.call(element, 'title');
        link.title = link.getAttribute('href').startsWith('#') ? '' : destinationOf(link.getAttribute('href'));
    }

    // Those of the web wait until the text has been drawn. Large ones are unpacked beside the drawing, or the next mail would
    // wait for them, too.
    #startPictures() {
        const start = (selector, ending) => {
            for (const picture of this.#body.querySelectorAll(selector)) {
                picture.decoding = 'async';
                picture.src = picture.dataset.src + ending;
                delete picture.dataset.src;
            }
        };
        start('img[data-src^="cid:"]', `#${encodeURIComponent(this.owner)}`);
        start('img[data-src^="data:"]', '');
        requestAnimationFrame(() => setTimeout(() => start('img[data-src]', '')));
    }

    // `again`: outside the observer's call, which must not change the width of what it watches time and again.
    #fit(again = false) {
        const width = this.element.clientWidth;
        if (!width)
            return;
        const isNewWidth = width !== this.#width;
        this.#width = width;
        if (isNewWidth)
            this.#tellConditions(width);
        if (isNewWidth || again) {
            this.#hasNewPicture = false;
            this.#limitPictures(width);
            this.#body.style.zoom = '';
            this.#body.style.minWidth = '';
            this.#narrowPictures(width);
            this.#takeSide();
            this.#takeInMargin();
            this.#makeRoom(width);
            this.#takeInCentred(width);
        }
        // A picture that comes late may need more room.
        const isTight = this.#root.scrollWidth > width && this.#body.style.zoom !== String(SMALLEST_ZOOM);
        if ((isTight || this.#hasNewPicture) && !isNewWidth && !again)
            return requestAnimationFrame(() => this.#fit(true));
        if (this.#root.scrollWidth > width)
            this.#shrink(width);
        if (isNewWidth || again)
            this.#keepShapes([...this.#body.querySelectorAll('img')]);
        if (isNewWidth || again || !this.#isRestless)
            this.#fitHeight();
        this.#drawMarks();
    }

    #tellConditions(width) {
        if (!this.#conditions.length)
            return;
        this.#takeOutUnseen();
        this.#told(this.#conditions.filter(condition => this.element.contentWindow.matchMedia(condition).matches), width);
    }

    // A mail limits the size of its logo, which would fill the page, but may allow a photo more than the page has. That one
    // is marked by what no mail's sheet may ask for.
    #narrowPictures(width) {
        const pictures = [...this.#body.querySelectorAll('img')];
        for (const picture of pictures)
            picture.removeAttribute('background');
        for (const picture of pictures.filter(({clientWidth}) => clientWidth > width))
            picture.setAttribute('background', '');
    }

    // A photo that has become narrower than it was sent becomes lower, too. It is marked by what no mail's sheet may ask for.
    #keepShapes(pictures) {
        for (const picture of pictures)
            picture.removeAttribute('target');
        const isNarrowed = ({clientWidth, naturalWidth, style, attributes}) =>
            (parseFloat(attributes.width?.value ?? style.width) || naturalWidth) > clientWidth + 1;
        const isTooHigh = ({clientWidth, clientHeight, naturalWidth, naturalHeight}) =>
            !naturalWidth || clientHeight * naturalWidth > clientWidth * naturalHeight * 1.02;
        for (const picture of pictures.filter(picture => isNarrowed(picture) && isTooHigh(picture)))
            picture.setAttribute('target', '');
    }

    // What reads from the right and is too wide runs out to the left. Only a frame that reads so, too, knows of that.
    #takeSide() {
        const isMarked = this.#body.querySelector('[dir=rtl i], [style*="direction:rtl" i]');
        if (!isMarked && !/direction:rtl/i.test(this.#body.querySelector('style')?.textContent))
            return;
        const [toRight, toLeft] = ['ltr', 'rtl'].map(side => (this.#root.dir = side, this.#root.scrollWidth));
        const isOpen = toLeft === toRight && !isMarked; // a sheet may hold rules for both sides
        this.#root.dir = toLeft < toRight || isOpen ? 'ltr' : 'rtl';
    }

    // Text processors set a table out into the margin of their page.
    #takeInMargin() {
        this.#body.style.paddingLeft = '';
        if (!this.#pullsOut || this.#root.dir === 'rtl')
            return;
        const edge = this.#body.getBoundingClientRect().left, range = new Range;
        let margin = 0;
        for (const text of this.#texts()) {
            range.selectNodeContents(text);
            const {left, width} = range.getBoundingClientRect();
            const outside = width && edge - left; // nothing has a width that isn't displayed
            if (outside <= WIDEST_MARGIN)
                margin = Math.max(margin, outside);
        }
        this.#body.style.paddingLeft = `${margin}px`;
    }

    // Many mails stand in a box that grows with the window and cuts off what is wider, for its round corners. So the page gets
    // the width at which nothing is missing, and is shrunk or scrolls like any that is too wide.
    #makeRoom(width) {
        if (!this.#cutsOff)
            return;
        const isMeantWhole = ({overflowX, textOverflow}) => ['hidden', 'clip'].includes(overflowX) && textOverflow === 'clip';
        const isWithinReach = missing => missing && width + missing < WIDEST_PAGE;
        const boxes = [...this.#body.querySelectorAll(this.showsQuote ? '*' : ':not([data-quoted], [data-quoted] *)')]
            .filter(box => isWithinReach(missingIn(box)) && box.clientHeight > 1 && isMeantWhole(getComputedStyle(box)));
        const most = boxes.reduce((most, box) => Math.max(most, missingIn(box)), 0);
        this.#body.style.minWidth = most ? `${width + most + 1}px` : '';
        this.#madeWhole = boxes.filter(box => !missingIn(box));
        if (!this.#madeWhole.length) // at any width
            this.#body.style.minWidth = '';
    }

    // What is centred and wider than the page runs out to both sides, and nobody could scroll to its beginning.
    #takeInCentred(width) {
        if (!this.#centres)
            return;
        const side = this.#root.dir, page = parseFloat(this.#body.style.minWidth) || width;
        const lostAt = page => {
            this.#body.style.minWidth = page > width ? `${page}px` : '';
            this.#root.dir = side === 'rtl' ? 'ltr' : 'rtl';
            const whole = this.#root.scrollWidth;
            this.#root.dir = side;
            return whole - page;
        };
        const lost = lostAt(page);
        if (lost > 0 && lostAt(page + 2 * lost) > 0) // it isn't centred, but pulled out
            lostAt(page);
    }

    #limitPictures(width) {
        this.#root.style.setProperty('--width', `${width}px`);
    }

    #shrink(width) {
        this.#limitPictures(width);
        this.#body.style.zoom = ''; // else what is too wide at any size, as a box with a padding, would shrink each time
        // What is shrunk takes more than its share.
        for (let tries = 3; tries > 0 && this.#root.scrollWidth > width; --tries)
            this.#body.style.zoom = Math.max(SMALLEST_ZOOM, (this.#body.style.zoom || 1) * width / (this.#root.scrollWidth + 1));
        // A picture stays as wide as the table that it heads, unless the table would grow with it.
        this.#limitPictures(width / (this.#body.style.zoom || 1));
        if (this.#root.scrollWidth > width || this.#madeWhole.some(missingIn))
            this.#limitPictures(width);
    }

    // They lie over the frame: an element inside could be met by the mail's own styles, which would load a picture for it and
    // tell the sender what was searched for.
    #drawMarks() {
        const zoom = this.#body.style.zoom || 1, {offsetLeft, offsetTop} = this.element;
        const isInSight = ({top, bottom}) => bottom > 0 && top * zoom < this.element.clientHeight;
        const marks = this.#found.flatMap(range => [...range.getClientRects()]).filter(isInSight).map(box => {
            const mark = el('mark');
            Object.assign(mark.style, {left: `${offsetLeft + box.left * zoom}px`, top: `${offsetTop + box.top * zoom}px`,
                                       width: `${box.width * zoom}px`, height: `${box.height * zoom}px`});
            return mark;
        });
        this.#turned.replaceChildren(...marks.map(mark => mark.cloneNode()));
        this.#marks.replaceChildren(...marks);
    }

    // Content that is measured by the frame would grow with it for ever.
    #fitHeight() {
        const needed = () => Math.min(HIGHEST, Math.ceil(Math.max(this.#root.getBoundingClientRect().height,
                                                                  this.#body.scrollHeight * (this.#body.style.zoom || 1))) +
            (this.#root.scrollWidth > this.#width ? SCROLL_BAR : 0));
        const height = needed();
        this.#root.classList.toggle('endless', height === HIGHEST);
        if (height === this.element.clientHeight)
            return;
        this.element.style.height = `${height}px`;
        this.#isRestless = needed() > height;
    }

    // Links leave through the module, whatever target they name; one to a place in the mail scrolls there.
    #followLink(event) {
        const link = Element.prototype.closest.call(event.target, 'a[href], area[href]');
        if (link && event.detail > 1) // by a double click, which would use up a link that holds only once
            return event.preventDefault();
        const address = link?.getAttribute('href');
        if (!address?.startsWith('#'))
            return;
        event.preventDefault();
        const names = [...this.#body.querySelectorAll('[id], a[name]')];
        const isMeant = name => name && [name, encodeURIComponent(name)].includes(address.slice(1));
        const place = names.find(element => isMeant(element.id) || isMeant(element.name)) ?? this.#body;
        if (this.#root.classList.contains('endless'))
            Element.prototype.scrollIntoView.call(place);
        scrollBy(0, this.element.getBoundingClientRect().top + place.getBoundingClientRect().top * (this.#body.style.zoom || 1));
    }

    // No other mail may show the parts of this one, so their addresses give way to what they show until the engine has
    // copied the selection, which it does after the event.
    #lendPictures() {
        const selection = this.element.contentWindow.getSelection();
        const pictures = [...this.#body.querySelectorAll('img[src^="cid:"]')]
            .filter(picture => picture.naturalWidth && selection.containsNode(picture)).slice(0, MOST_COPIED.pictures);
        let room = MOST_COPIED.pixels;
        for (const picture of pictures.filter(picture => (room -= pixelsOf(picture)) >= 0)) {
            const address = picture.getAttribute('src');
            picture.src = contentOf(picture);
            setTimeout(() => { picture.src = address; });
        }
    }

    // Who drags the number of an account away or pastes it with the middle button shall get it without digits that have no
    // size. At another width they may have one.
    #takeOutUnseen() {
        for (const [text, words] of this.#unseen)
            text.data = words;
        const nothing = /:empty/i.test(this.#body.querySelector('style')?.textContent) ? '\u200b' : ''; // or others would change
        this.#unseen = this.#texts().filter(text => parseFloat(getComputedStyle(text.parentElement).fontSize) < 1)
            .map(text => [text, text.data]);
        for (const [text] of this.#unseen)
            text.data = nothing;
    }

    // There are more ways to hide digits, and some are ways to show them later. Only a copy leaves them out.
    #holdBackUnseen() {
        const selection = this.element.contentWindow.getSelection(), sight = new Sight(this.#body, this.#pullsOut);
        const unseen = this.#texts().filter(text => selection.containsNode(text, true) && !sight.shows(text));
        for (const text of unseen) {
            const place = new Comment;
            text.replaceWith(place);
            setTimeout(() => place.replaceWith(text));
        }
    }

    // Of the web. A new mail fetches what is copied or dragged into it, which would tell the sender that the address is read.
    #picturesTakenBy(event) {
        const selection = this.element.contentWindow.getSelection();
        return [...this.#body.querySelectorAll('img[src^="http" i]')]
            .filter(picture => picture === event?.target || selection.containsNode(picture, true));
    }

    #holdBackPictures() {
        for (const picture of this.#picturesTakenBy()) {
            const address = picture.src;
            picture.src = 'data:,';
            setTimeout(() => { picture.src = address; });
        }
    }

    // In a letter, nobody would see the pale words of a dark look.
    #writeAsOnPaper() {
        this.#body.style.color = 'var(--paper_text)';
        requestAnimationFrame(() => { this.#body.style.color = ''; });
    }

    // The engine has written them before it tells of the drag.
    #dragAsOnPaper(data) {
        const pale = `color: ${getComputedStyle(this.#body).color}`, words = data.getData('text/html');
        if (words.includes(pale))
            data.setData('text/html', words.replaceAll(pale, `color: ${this.#root.style.getPropertyValue('--paper_text')}`));
    }

    #texts() {
        const walker = document.createTreeWalker(this.#body, NodeFilter.SHOW_TEXT), texts = [];
        while (walker.nextNode())
            texts.push(walker.currentNode);
        return texts.filter(text => text.data.trim() && text.parentElement.localName !== 'style');
    }

    #openPicture(picture) {
        if (picture.localName === 'img' && !picture.closest('a[href]'))
            command('openImg', {src: picture.src.replace(/#.*/, '')});
    }
}
