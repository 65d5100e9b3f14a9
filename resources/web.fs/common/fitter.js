// Makes a mail fit the width of the page, whatever width it was written for.
// The rules for its pictures stand in frame.js.

import {marginOf} from './styles.js';

const SMALLEST_ZOOM = 0.6;
const WIDEST_PAGE = 800; // pixels; what a box cuts off even then isn't meant to be seen

// How much of its width a box doesn't show.
const missingIn = box => Math.max(0, box.scrollWidth - box.clientWidth - 1);

export class Fitter {
    #root;
    #body;
    #styles;
    #madeWhole = []; // boxes

    constructor(root, body, styles) {
        this.#root = root;
        this.#body = body;
        this.#styles = styles;
    }

    // At its own size.
    layOut(width) {
        this.#limitPictures(width);
        this.#body.style.zoom = '';
        this.#body.style.minWidth = '';
        this.#narrowPictures(width);
        this.#keepWordsWhole();
        this.#takeSide();
        this.#takeInMargin();
        this.#makeRoom(width);
        this.#takeInCentred(width);
        this.#giveRoom();
    }

    canShrink(width) {
        return this.#root.scrollWidth > width && this.#body.style.zoom !== String(SMALLEST_ZOOM);
    }

    shrink(width) {
        this.#limitPictures(width);
        this.#body.style.zoom = ''; // else what is too wide at any size, as a box with a padding, would shrink each time
        // What is shrunk takes more than its share, as a line stays a pixel wide.
        for (let tries = 3; tries > 0 && (this.#root.scrollWidth > width || this.#madeWhole.some(missingIn)); --tries) {
            const missing = Math.max(0, ...this.#madeWhole.map(missingIn));
            if (missing)
                this.#body.style.minWidth = `${parseFloat(this.#body.style.minWidth) + missing + 1}px`;
            this.#body.style.zoom = Math.max(SMALLEST_ZOOM, (this.#body.style.zoom || 1) * width / (this.#root.scrollWidth + 1));
        }
        // A picture stays as wide as the table that it heads, less the table's edges, unless the table would grow with it.
        const zoom = this.#body.style.zoom || 1, whole = Math.max(width, this.#root.scrollWidth);
        const growsAt = limit => (this.#limitPictures(limit), this.#root.scrollWidth - whole);
        const grown = growsAt(whole / zoom);
        if ((grown > 0 && growsAt((whole - grown - 1) / zoom) > 0) || this.#madeWhole.some(missingIn))
            this.#limitPictures(width);
    }

    // A photo that has become narrower than it was sent becomes lower, too. It is marked by what no mail's sheet may ask for.
    keepShapes(pictures) {
        for (const picture of pictures)
            picture.removeAttribute('target');
        const isNarrowed = ({clientWidth, naturalWidth, style, attributes}) =>
            (parseFloat(attributes.width?.value ?? style.width) || naturalWidth) > clientWidth + 1;
        const isTooHigh = ({clientWidth, clientHeight, naturalWidth, naturalHeight}) =>
            !naturalWidth || clientHeight * naturalWidth > clientWidth * naturalHeight * 1.02;
        for (const picture of pictures.filter(picture => isNarrowed(picture) && isTooHigh(picture)))
            picture.setAttribute('target', '');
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

    // Where a picture leaves room for a few letters beside it, each word would be broken to stand there. Whole ones go below it,
    // unless one is wider than its box.
    #keepWordsWhole() {
        this.#body.style.overflowWrap = '';
        if (!this.#styles.floats)
            return;
        const boxes = [this.#root, ...this.#shownBoxes], measure = () => boxes.reduce((sum, box) => sum + missingIn(box), 0);
        const missing = measure();
        this.#body.style.overflowWrap = 'normal';
        if (measure() > missing)
            this.#body.style.overflowWrap = '';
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

    #takeInMargin() {
        this.#body.style.paddingLeft = '';
        if (this.#styles.pullsOut && this.#root.dir !== 'rtl')
            this.#body.style.paddingLeft = `${marginOf(this.#body)}px`;
    }

    // Many mails stand in a box that grows with the window and cuts off what is wider, for its round corners. One that was passed
    // on stands in a box that scrolls, far above its scroll bar. So the page gets the width at which nothing is missing, and is
    // shrunk or scrolls like any that is too wide.
    #makeRoom(width) {
        if (!this.#styles.cutsOff)
            return;
        const widestWhole = Math.max(WIDEST_PAGE, width / SMALLEST_ZOOM); // of what scrolls, nothing is meant to be hidden
        const isMeantWhole = ({overflow, overflowX, textOverflow}, page) => textOverflow === 'clip' &&
            (overflow === 'auto hidden' ? page < widestWhole : ['hidden', 'clip'].includes(overflowX) && page < WIDEST_PAGE);
        const boxes = this.#shownBoxes.filter(box => missingIn(box) && box.clientHeight > 1 &&
            isMeantWhole(getComputedStyle(box), width + missingIn(box)));
        const most = boxes.reduce((most, box) => Math.max(most, missingIn(box)), 0);
        this.#body.style.minWidth = most ? `${width + most + 1}px` : '';
        this.#madeWhole = boxes.filter(box => !missingIn(box));
        if (!this.#madeWhole.length) // at any width
            this.#body.style.minWidth = '';
    }

    // What is centred and wider than the page runs out to both sides, and nobody could scroll to its beginning. Where others have
    // written beside it, the page gets no wider than that what they have centred stays in sight, such as a company's warning.
    #takeInCentred(width) {
        if (!this.#styles.centres)
            return;
        const side = this.#root.dir, page = parseFloat(this.#body.style.minWidth) || width;
        const lostAt = page => {
            this.#body.style.minWidth = page > width ? `${page}px` : '';
            this.#root.dir = side === 'rtl' ? 'ltr' : 'rtl';
            const whole = this.#root.scrollWidth;
            this.#root.dir = side;
            return whole - page;
        };
        const widest = this.#body.querySelector('.zorvan-page') ? 1.5 * width / SMALLEST_ZOOM : Infinity;
        const lost = lostAt(page);
        if (lost > 0 && page + 2 * lost < widest && lostAt(page + 2 * lost) > 0) // it isn't centred, but pulled out
            lostAt(page);
    }

    // Of several texts none lies over the next, and each would lose what is longer than the height that its sender gives it.
    #giveRoom() {
        const pages = [...this.#body.querySelectorAll('.zorvan-page')];
        pages.forEach(({style}) => { style.minHeight = ''; });
        pages.filter(({scrollHeight, clientHeight}) => scrollHeight > clientHeight)
            .map(({style, scrollHeight}) => [style, scrollHeight]) // all are measured first
            .forEach(([style, height]) => { style.minHeight = `${height}px`; });
    }

    get #shownBoxes() {
        return [...this.#body.querySelectorAll(this.#root.classList.contains('quote') ? '*' : ':not([data-quoted], [data-quoted] *)')];
    }

    #limitPictures(width) {
        this.#root.style.setProperty('--width', `${width}px`);
    }
}
