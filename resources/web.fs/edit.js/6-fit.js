<!--#include common/margin.js-->

// A quoted mail that is wider than the window is shown smaller, as it is where one reads it. By animations, as they are no part
// of the text: the styles of a sheet would go along with what is copied or dragged.
const Fit = {
  smallest: 0.6,
  rooms: new WeakMap(), // the widths that the mails were fitted to
  watcher: new ResizeObserver(changes => changes.forEach(({ target }) => Fit.renew(target))),

  // A quoted mail and each of its texts are cut off at the edges of their places. Where one reads it, words are in sight that it
  // pulls out to the left, and those that are longer than the height that its sender gives them.
  giveRoom(root) {
    Fold.sheet.disabled = true; // what isn't drawn has no size
    for (const inner of ['.zorvan-page > *', '.zorvan-mail']) {
      const around = [...root.querySelectorAll(inner)].map(mail => mail.parentElement);
      const places = around.filter(({ style }) => style.overflowY === 'hidden');
      for (const side of [this.roomAtLeft, this.roomBelow])
        places.map(side).forEach((room, i) => Object.assign(places[i].style, room)); // all are measured first
    }
    Fold.sheet.disabled = false;
  },

  roomAtLeft(place) {
    const missing = place.dir !== 'rtl' && mayPullOut(place.innerHTML) && marginOf(place);
    return missing ? { paddingLeft: `${parseFloat(place.style.paddingLeft || 0) + missing}px` } : {};
  },

  // In a narrower window, the words are longer still.
  roomBelow({ scrollHeight, clientHeight }) {
    const edgeOfLetters = 5; // pixels that a last line may lack
    return scrollHeight > clientHeight + edgeOfLetters ? { minHeight: `${scrollHeight}px`, overflowY: 'auto' } : {};
  },

  watch: () => body.querySelectorAll('.zorvan-mail').forEach(mail => Fit.watcher.observe(mail.parentElement)),

  renew(place) {
    const isTooWide = () => place.scrollWidth > place.clientWidth;
    const show = (element, look) => element.animate(look, { fill: 'forwards' });
    if (place.clientWidth === this.rooms.get(place) && !isTooWide())
      return;
    place.getAnimations({ subtree: true }).forEach(animation => animation.cancel());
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
};
