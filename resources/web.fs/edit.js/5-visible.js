// Nothing that the person doesn't see may go to others in their name. What is pasted in the colour of its ground, or too
// small to be read, looks like the text around it. What other words cover is left out.
const Visible = {
  largest: 200, // pixels; nobody would look for what stands below such letters
  lowestLine: 0.7, // of the letters' size
  widestGap: 200, // pixels before the edge of the window
  largestPart: 20, // pixels, of what may part the words on both sides of one that was wider
  boxes: `address, blockquote, center, dd, div, dl, dt, h1, h2, h3, h4, h5, h6, hr, li, ol, p, pre, table, ul,
    [style*="display:"], [style*="float:"]`,

  // Only of what the engine shows does it tell how that looks. The pictures are loaded later, in their places.
  whileShown(root, work) {
    const held = [...root.querySelectorAll('img')].flatMap(picture => ['src', 'alt'].filter(name => picture.hasAttribute(name))
      .map(name => [picture, name, picture.getAttribute(name)])); // the words would take more room than the picture
    held.forEach(([picture, name]) => picture.removeAttribute(name));
    root.style.fontSize = getComputedStyle(body).fontSize; // without one in pixels, the engine enlarges what is too small
    document.documentElement.append(root);
    try {
      work();
    } finally {
      workshop.adoptNode(root);
      held.forEach(([picture, name, value]) => picture.setAttribute(name, value));
    }
  },

  ensure(root) {
    this.fixLengths(root);
    this.letRead(root);
    this.closeGaps(root);
    this.giveRoom(root);
    this.dropCovered(root);
  },

  // What follows the window or the letters could have no size where others read it, so it is written as it is here.
  fixLengths(root) {
    const follows = /calc\(|\d(r?(cap|ch|ex|ic|lh)|cq\w+|[dls]?v\w+)\b/;
    const found = [...root.querySelectorAll('[style]')].flatMap(element =>
      [...element.style].filter(name => follows.test(element.style.getPropertyValue(name)))
        .map(name => [element.style, name, String(element.computedStyleMap().get(name))])); // all are read first
    for (const [style, name, value] of found)
      style.setProperty(name, Clean.isStyle(name, value) && !follows.test(value) ? value : '');
  },

  // Where the engine joins a paragraph to the person's line, only the plain words keep its ground. The bold ones need one of
  // their own, or would stand on what was `below` it.
  letRead(element, around = [255, 255, 255], below = around) {
    const look = getComputedStyle(element); // as it is at any time
    const isSeen = () => differ(mix(look.color, ground), ground);
    const { fontSize, lineHeight, display } = look, size = parseFloat(fontSize);
    if (size < LEAST_SIZE || size > this.largest)
      element.style.fontSize = 'inherit';
    if (parseFloat(lineHeight) < size * this.lowestLine)
      element.style.lineHeight = 'normal';
    if (display === 'inline' && ['padding-top', 'padding-bottom', 'border-top-width', 'border-bottom-width']
        .some(side => parseFloat(look.getPropertyValue(side)) > LEAST_ROOM))
      element.style.display = 'inline-block'; // or it would cover the lines around it
    if (look.display !== 'inline' && this.leadsOut(look))
      element.style.textIndent = 0;
    const isBehindWords = !/^col/.test(element.localName) && !(look.display === 'inline' && element.querySelector(this.boxes));
    if (look.backgroundColor !== CLEAR && !isBehindWords)
      this.drop(element, 'background-color', 'bgcolor');
    let ground = mix(look.backgroundColor, around);
    if (!isSeen())
      this.drop(element, 'color', 'color');
    if (!isSeen()) {
      this.drop(element, 'background-color', 'bgcolor');
      ground = around;
    }
    if (look.textDecorationLine !== 'none' && !differ(mix(look.textDecorationColor, ground), ground))
      element.style.textDecoration = 'none'; // it would lie over other words
    const isInline = look.display === 'inline', isBare = () => isInline && look.backgroundColor === CLEAR;
    const isPaler = contrast(mix(look.color, below), below) < contrast(mix(look.color, ground), ground);
    if (isBare() && isBehindWords && element.textContent && isPaler)
      Object.assign(element.style, { color: look.color, backgroundColor: this.nearly(ground) });
    for (const child of element.children)
      this.letRead(child, ground, isBare() ? below : isInline ? ground : around);
  },

  // The engine would drop the same ground as that of the paragraph.
  nearly([red, green, blue]) {
    return `rgb(${Math.round(red) ^ 1}, ${green}, ${blue})`;
  },

  // Word processors let the first line of an item begin within the margin, with its bullet.
  leadsOut({ textIndent, direction, marginLeft, marginRight }) {
    const margin = parseFloat(direction === 'rtl' ? marginRight : marginLeft);
    return textIndent.includes('-') && !(textIndent.endsWith('px') && parseFloat(textIndent) >= -margin);
  },

  drop(element, property, attribute) {
    element.style.setProperty(property, property === 'color' ? 'inherit' : 'transparent');
    element.removeAttribute(attribute);
  },

  // Nobody looks for words out of the window behind a wide gap. A full sheet shows by its columns that it goes on there.
  closeGaps(root) {
    const edge = root.getBoundingClientRect().right, range = new Range;
    const isWide = element => element.getBoundingClientRect().right > edge + LEAST_ROOM;
    const placeOf = (text, { index, 0: word }) => {
      range.setStart(text, index);
      range.setEnd(text, index + word.length);
      return range.getBoundingClientRect();
    };
    const hasGap = box => {
      let goesOn = false;
      for (const text of textsIn(box))
        for (const word of text.data.matchAll(/[^\s\p{Cf}]+/gu)) {
          const { left, right } = placeOf(text, word);
          if (left > edge - this.largestPart)
            goesOn = true;
          else if (right > edge - this.widestGap)
            return false;
        }
      return goesOn;
    };
    const boxes = [...root.querySelectorAll(':not(img)')].filter(element => isWide(element) && !isWide(element.parentElement))
      .map(element => /flex|grid/.test(element.parentElement.style.display) ? element.parentElement : element);
    for (const box of [...new Set(boxes)].filter(hasGap)) {
      [box, ...box.querySelectorAll('*')].forEach(element => this.narrow(element));
      textsIn(box).forEach(text => { text.data = text.data.replace(/([^\S\n]|\p{Cf}){9,}/gu, '\u00a0'); });
    }
  },

  // Columns with words stay apart.
  narrow(element) {
    const look = getComputedStyle(element), widest = element.textContent.trim() ? this.widestGap : this.largestPart;
    for (const property of [...element.style]) {
      const size = parseFloat(look.getPropertyValue(property));
      if (/width|inline-size|basis|template/.test(property) ? size > widest : !/^(font|line)|height/.test(property) && size > this.largestPart)
        element.style.setProperty(property, /^(margin|padding|.*gap)/.test(property) ? `${this.largestPart}px` : '');
    }
    if (parseFloat(element.getAttribute('width')) > widest)
      element.removeAttribute('width');
    for (const attribute of ['cellpadding', 'cellspacing'])
      if (parseFloat(element.getAttribute(attribute)) > this.largestPart)
        element.setAttribute(attribute, this.largestPart);
  },

  // The next box would cover what stands out of a narrow or low one, and nobody can scroll to what does so at the left.
  giveRoom(root) {
    const sizes = ['width', 'min-width', 'max-width', 'min-height', 'max-height', 'flex', 'table-layout'];
    const range = new Range, end = performance.now() + Clean.patience;
    const isNarrow = element => {
      range.selectNodeContents(element);
      const box = element.getBoundingClientRect(), { left, right, width } = range.getBoundingClientRect();
      return width > 0 && (left < box.left - LEAST_ROOM || right > box.right + LEAST_ROOM);
    };
    const standsOut = element => element.scrollWidth > element.clientWidth + LEAST_ROOM ||
      element.scrollHeight > element.clientHeight + LEAST_ROOM ||
      (/width|flex|grid/.test(element.getAttribute('style')) && (performance.now() > end || isNarrow(element)));
    for (let tries = 3, found; tries && (found = [...root.querySelectorAll(':not(img)')].filter(standsOut)).length; --tries)
      for (const element of found) {
        const box = element.matches('td, th') ? element.closest('table') : element;
        [...sizes, 'justify-content', 'align-items'].forEach(property => box.style.removeProperty(property));
        box.removeAttribute('width');
        box.parentElement.style.removeProperty('grid-template');
      }
  },

  dropCovered(root) {
    const texts = textsIn(root);
    new Sight(root).unseenIn(texts).forEach((parts, i) =>
      parts.reverse().forEach(([start, end]) => texts[i].deleteData(start, end - start)));
  },
};
