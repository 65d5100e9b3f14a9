<!--#include common/quoting.js-->

// What isn't drawn has no size, and the engine is slow to tell how it looks.
function settleQuotes(root) {
  Fold.sheet.disabled = true;
  const isSettled = Quoting.settle(root);
  Fold.sheet.disabled = false;
  if (!isSettled)
    Fold.open(); // the sheet may have hidden words, which would go out unseen
}

// A quoted mail that is wider than the window is shown smaller, as it is where one reads it. By animations, as they are no part
// of the text: the styles of a sheet would go along with what is copied or dragged.
const Fit = {
  smallest: 0.6,
  rooms: new WeakMap(), // the widths that the mails were fitted to
  looks: new Set(), // the engine forgets an animation that nobody holds, but goes on showing what it did
  watcher: new ResizeObserver(changes => changes.forEach(({ target }) => Fit.renew(target))),

  watch: () => body.querySelectorAll('.zorvan-mail').forEach(mail => Fit.watcher.observe(mail.parentElement)),

  renew(place) {
    const isTooWide = () => place.scrollWidth > place.clientWidth;
    const show = (element, look) => this.looks.add(element.animate(look, { fill: 'forwards' }));
    if (place.clientWidth === this.rooms.get(place) && !isTooWide())
      return;
    for (const look of [...this.looks].filter(({ effect }) => place.contains(effect.target))) {
      look.cancel();
      this.looks.delete(look);
    }
    const width = place.clientWidth;
    // First all are measured: each would be laid out anew after the one before it was changed.
    [...place.querySelectorAll('img')].filter(picture => picture.offsetWidth > width)
      .forEach(picture => show(picture, { maxWidth: `${width}px`, height: 'auto', overflow: 'hidden' }));
    for (let zoom = 1, tries = 3; tries && isTooWide(); --tries) { // what is shrunk takes more than its share
      zoom = Math.max(this.smallest, zoom * place.clientWidth / (place.scrollWidth + 1));
      place.querySelectorAll('.zorvan-mail').forEach(mail => show(mail, { zoom }));
    }
    this.rooms.set(place, place.clientWidth);
  },

  // Of what is shown smaller, the engine tells the places in other units than of what is around it.
  atFullSize(measure) {
    this.looks.forEach(look => look.cancel());
    measure();
    this.looks.forEach(look => look.finish());
  },
};
