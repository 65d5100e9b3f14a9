// How wide and how high the pictures are.

const isNarrowed = picture =>
    (parseFloat(picture.getAttribute('width') ?? picture.style.width) || picture.naturalWidth) > picture.clientWidth + 1;

const isTooHigh = picture =>
    isNarrowed(picture) && picture.clientHeight * picture.naturalWidth > picture.clientWidth * picture.naturalHeight * 1.02;

// A photo that is narrower than it was sent is lower, too. It is marked by what no mail's sheet may ask for.
const keepShape = pictures => pictures.filter(isTooHigh).forEach(picture => picture.setAttribute('target', ''));

const lossOf = box => box.localName === 'img' ? -box.clientWidth : missingIn(box);

// Beside a cell that takes all the width, a picture has hardly any left, though it may be the code of a ticket. It gets its own
// where nothing is cut off by that, and no other picture gets narrower.
function giveRoom() {
    const boxes = [body, ...all('*')];
    const free = (pictures, isFree) => pictures.forEach(picture => picture.toggleAttribute('background', isFree));
    free(all('img[background]'), false);
    const narrowed = all('tr img').filter(isNarrowed), widths = narrowed.map(({clientWidth}) => clientWidth);
    free(narrowed, true);
    const growing = narrowed.filter((picture, i) => picture.clientWidth > widths[i]);
    free(narrowed, false);
    const rows = [...new Set(growing.map(picture => picture.closest('tr')))];
    const changes = rows.map(row => growing.filter(picture => picture.closest('tr') === row))
        .map(pictures => () => (free(pictures, true), () => free(pictures, false)));
    changeWithoutHarm(changes, () => boxes.map(lossOf));
    const freed = all('img[background]');
    freed.forEach(picture => picture.removeAttribute('target'));
    keepShape(freed);
}
