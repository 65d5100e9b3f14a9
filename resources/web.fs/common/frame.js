// The body of a mail, in a frame that runs no script and is as high as its content.

import {command} from './bridge.js';
import {takeOutUnseen, watchCopying} from './copying.js';
import {el, member} from './dom.js';
import {refuseFiles} from './dropping.js';
import {Fitter} from './fitter.js';
import {destinationOf} from './links.js';
import {breakEndlessWords} from './longtext.js';
import {markFromBeside} from './marking.js';
import {turnPage} from './paging.js';
import {holdsUpDrawing, reloadPictures, startPictures} from './pictures.js';
import {forgetPlace, keepPlace} from './place.js';
import {isTooHeavy, tellDrawing} from './plainly.js';
import {isPlainText, joinAddresses, keepNumbers, linkAddresses, markClosingQuote, markTables} from './plaintext.js';
import {countsElements, hasOwnColors, stylesOf} from './styles.js';
import {text} from './texts.js';

<!--#include common/grids.js-->

const SCROLL_BAR = 10;
const HIGHEST = 100_000; // what is higher scrolls in its own frame, so that the next mail stays within reach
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
    html.plain body { white-space: pre-wrap; overflow-wrap: anywhere; }
    html.plain .table { display: inline-block; max-width: 100%; overflow-x: auto; vertical-align: top; white-space: pre;
                        font-family: monospace; font-size: clamp(9px, var(--width) / var(--letters) * 1.55, 1em); }
    html.plain table { display: block; max-width: 100%; overflow-x: auto; }
    html.plain td { padding: 0; padding-inline-end: 16px; overflow-wrap: break-word; }
    html.plain td:last-child { padding: 0; }
    html.plain :is(body, div) { unicode-bidi: plaintext; }
    html:not(.quote) [data-quoted] { ${HIDDEN} }
    html:is(.plain, .copied):not(.quote) [data-quoted] { display: none !important; } /* or its lines would be copied as empty ones */
    .zorvan-page { display: flow-root; overflow: visible clip !important; } /* of several, none covers the next */
    .zorvan-page > * { height: auto !important; } /* or it would lose what is longer */
    pre { white-space: pre-wrap; }
    img { overflow: hidden; max-width: var(--width); }
    :where(img) { flex-shrink: 0; } /* what hides its overflow would shrink to nothing beside words */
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

const PICTURES = 3; // after which a frame is drawn: while the engine paints one, it begins the next and no third

const shownFrames = new Set;
let undrawn = []; // of these frames. When no picture comes any more, the others are not to blame

function afterPictures(count, run) {
    requestAnimationFrame(() => count > 1 ? afterPictures(count - 1, run) : run());
}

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

addEventListener('mousedown', event => markFromBeside(event, [...shownFrames].map(({element}) => element)));

addEventListener('resize', () => keepPlace([...shownFrames]));

export class MailFrame {
    element = el('iframe', {sandbox: 'allow-same-origin allow-popups', title: text('mailText')});
    #styles;
    #root;
    #body;
    #fitter;
    width = 0; // for which it is laid out
    #isRestless = false;
    #watcher = new ResizeObserver(() => this.#fit());
    #found; // ranges
    #unseen = []; // texts, with their words
    #hasNewPicture = false;
    #newPictures = [];
    #told;
    #place;
    #letters;
    #turned = el('.turned');
    #marks = el('.marks');

    // `owner` tells apart the pictures of different accounts, which the browser would mix up. `told` hears which conditions
    // of the mail's sheet are met, at which width. `place` is what plainly.js knows it by.
    constructor(parent, html, {owner, findKeywords, showsQuote, isUnwanted, place, told = () => {}}) {
        this.#place = isPlainText(html) ? undefined : place;
        this.#letters = html.replace(/data:image[^"&]*/g, '').length; // those of a picture say nothing of its size
        this.#tellDrawing([this]); // it is laid out in here, and painted later
        this.#styles = stylesOf(html);
        this.#told = told;
        parent.append(this.element, this.#turned, this.#marks);
        this.#write(html, isUnwanted);
        this.#fitter = new Fitter(this.#root, this.#body, this.#styles);
        this.#turned.hidden = this.#root.classList.contains('paper');
        if (!this.#body.querySelector('style')) // which could tell a word by the link before it
            linkAddresses(this.#body, this.#root.classList.contains('paper') ? 'inherit' : '');
        else if (!countsElements(this.#body))
            this.#linkJoinedTexts();
        breakEndlessWords(this.#body);
        if (!isPlainText(html))
            this.#unseen = takeOutUnseen(this.#body, this.#unseen);
        this.#prepareLinks();
        this.#found = findKeywords(this.#body);
        const isFoundInQuote = this.#found.some(({startContainer}) => startContainer.parentElement.closest('[data-quoted]'));
        this.#root.classList.toggle('quote', showsQuote || isFoundInQuote);
        const isHeavy = place && isTooHeavy(place);
        if (isHeavy) // perhaps by its pictures: none is unpacked until its size is known
            this.#body.querySelectorAll('img').forEach(picture => { picture.hidden = true; });
        startPictures(this.#body, owner);
        this.#root.addEventListener('click', event => this.#followLink(event));
        if (this.#found.length)
            this.element.contentWindow.addEventListener('scroll', () => this.#drawMarks(), true); // also of a table
        this.#root.addEventListener('keydown', event => turnPage(event, this.isEndless ? this.element.contentWindow : window));
        this.#root.addEventListener('dblclick', event => this.#openPicture(event.target));
        this.#root.addEventListener('dragstart', event => this.#dragPicture(event));
        refuseFiles(this.#root);
        watchCopying(this.element, this.#body, this.#styles);
        this.#root.addEventListener('load', ({target}) => {
            if (isHeavy)
                target.hidden = holdsUpDrawing(target);
            this.#hasNewPicture = this.#styles.cutsOff;
            if (this.#newPictures.push(target) === 1) // hundreds may come at once
                requestAnimationFrame(() => this.#fitter.keepShapes(this.#newPictures.splice(0)));
        }, true);
        this.#fit();
        this.#watcher.observe(this.#body);
        this.#watcher.observe(this.element);
        shownFrames.add(this);
        undrawn.push(this);
        this.#tellDrawing(isHeavy ? [...shownFrames] : undrawn);
        afterPictures(PICTURES, () => { undrawn = undrawn.filter(frame => frame !== this); });
    }

    remove() {
        shownFrames.delete(this);
        forgetPlace(this);
        this.#watcher.disconnect();
        this.element.remove();
        this.#turned.remove();
        this.#marks.remove();
    }

    // What lies behind a text is always unpacked within the drawing.
    get mayHoldUpDrawing() {
        return this.#styles.hasBackground || [...this.#body.querySelectorAll('img')].some(holdsUpDrawing);
    }

    // Too high to be shown whole: it scrolls in its own frame.
    get isEndless() {
        return this.#root.classList.contains('endless');
    }

    get zoom() {
        return this.#body.style.zoom || 1;
    }

    get hasQuote() {
        return !!this.#body.querySelector('[data-quoted]');
    }

    get showsQuote() {
        return this.#root.classList.contains('quote');
    }

    toggleQuote() {
        this.#root.classList.toggle('quote');
        this.width = 0;
        this.#fit();
    }

    showLook() {
        for (const [name, value] of look ??= readLook())
            this.#root.style.setProperty(name, value);
    }

    fitWidth() {
        if (this.element.clientWidth !== this.width)
            this.#fit();
    }

    // A part of the mail has arrived.
    reloadPictures(cid) {
        reloadPictures(this.#body, cid);
    }

    #tellDrawing(frames) {
        const letters = [...new Set([...shownFrames, this])].reduce((sum, frame) => sum + frame.#letters, 0);
        // A plain text is never to blame, but takes its time in the same page.
        const places = (this.#place ? frames : [...shownFrames]).map(frame => frame.#place).filter(Boolean);
        if (places.length)
            tellDrawing(places, letters);
    }

    #write(html, isUnwanted) {
        const isPlain = isPlainText(html);
        const content = this.element.contentDocument;
        content.write(START, isUnwanted ? FETCHES_NOTHING : '', '<body>', (isPlain ? keepNumbers(markTables(markClosingQuote(joinAddresses(html)))) : html).replace(/(<img\b(?:[^<>"]|"[^"]*")*?\s)src=/g, '$1data-src='));
        this.#root = member(content, 'documentElement');
        this.#body = member(content, 'body');
        if (/grid/i.test(html))
            flattenGrids(this.#body); // its end lays it out
        member(content, 'close').call(content);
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

    // `again`: outside the observer's call, which must not change the width of what it watches time and again.
    #fit(again = false) {
        const width = this.element.clientWidth;
        if (!width)
            return;
        const isNewWidth = width !== this.width;
        this.width = width;
        if (isNewWidth)
            this.#tellConditions(width);
        if (isNewWidth || again) {
            this.#hasNewPicture = false;
            this.#fitter.layOut(width);
        }
        // A picture that comes late may need more room.
        if ((this.#fitter.canShrink(width) || this.#hasNewPicture) && !isNewWidth && !again)
            return requestAnimationFrame(() => this.#fit(true));
        if (this.#root.scrollWidth > width)
            this.#fitter.shrink(width);
        if (isNewWidth || again)
            this.#fitter.keepShapes([...this.#body.querySelectorAll('img')]);
        if (isNewWidth || again || !this.#isRestless)
            this.#fitHeight();
        this.#drawMarks();
    }

    #tellConditions(width) {
        const {conditions} = this.#styles;
        if (!conditions.length)
            return;
        this.#unseen = takeOutUnseen(this.#body, this.#unseen);
        this.#told(conditions.filter(condition => this.element.contentWindow.matchMedia(condition).matches), width);
    }

    // They lie over the frame: an element inside could be met by the mail's own styles, which would load a picture for it and
    // tell the sender what was searched for.
    #drawMarks() {
        const {zoom} = this, {offsetLeft, offsetTop} = this.element;
        const isInSight = ({top, bottom, left, right}) => bottom > 0 && top * zoom < this.element.clientHeight &&
            right > 0 && left * zoom < this.element.clientWidth;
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
                                                                  this.#body.scrollHeight * this.zoom)) +
            (this.#root.scrollWidth > this.width ? SCROLL_BAR : 0));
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
        if (this.isEndless)
            Element.prototype.scrollIntoView.call(place);
        scrollBy(0, this.element.getBoundingClientRect().top + place.getBoundingClientRect().top * this.zoom);
    }

    #openPicture(picture) {
        if (picture.localName === 'img' && !picture.closest('a[href]'))
            command('openImg', {src: picture.src.replace(/#.*/, '')});
    }

    // The engine would name the file after the picture's address.
    #dragPicture(event) {
        const picture = event.target, isMarked = () => this.element.contentWindow.getSelection().containsNode(picture);
        if (picture.localName !== 'img' || !picture.src.startsWith('cid:') || picture.closest('a[href]') || isMarked())
            return;
        event.preventDefault();
        command('dragImg', {src: picture.src.replace(/#.*/, '')});
    }
}
