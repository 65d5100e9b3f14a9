// Nothing that the person doesn't see may go to others in their name. What is pasted in the colour of its ground, or too
// small to be read, looks like the text around it. Each element is compared as it comes out, with what it inherits.
const Visible = {
  least: { size: 4, difference: 40 }, // in pixels, and of 255
  lengths: { px: 1, pt: 4 / 3, pc: 16, in: 96, cm: 96 / 2.54, mm: 96 / 25.4, q: 96 / 101.6, rem: 16 },
  painter: document.createElement('canvas').getContext('2d'),
  colors: new Map(),

  ensure(element, around = { ink: [0, 0, 0, 1], ground: [255, 255, 255, 1], size: 16 }) {
    const own = {
      ground: this.mix(this.read(element, 'background-color', 'bgcolor') ?? (element.localName === 'mark' ? [255, 255, 0, 1] : [0, 0, 0, 0]), around.ground),
      ink: this.read(element, 'color', 'color') ?? around.ink,
      size: this.size(element, around.size),
    };
    if (!this.differ(own))
      own.ink = this.drop(element, 'color', 'color') ?? around.ink;
    if (!this.differ(own))
      own.ground = this.drop(element, 'background-color', 'bgcolor') ?? around.ground;
    if (!(own.size >= this.least.size)) {
      element.style.fontSize = 'inherit';
      own.size = around.size;
    }
    for (const child of element.children)
      this.ensure(child, own);
  },

  drop(element, property, attribute) {
    element.style.setProperty(property, property === 'color' ? 'inherit' : 'transparent');
    element.removeAttribute(attribute);
  },

  read(element, property, attribute) {
    const value = element.style.getPropertyValue(property) || element.getAttribute(attribute);
    return value ? this.color(value.replace(/^[\da-f]{6}$/i, '#$&')) : undefined;
  },

  // Red, green, blue and how much it covers. Nothing for what is no colour by itself.
  color(text) {
    if (!this.colors.has(text)) {
      this.painter.clearRect(0, 0, 1, 1);
      this.painter.fillStyle = 'transparent';
      this.painter.fillStyle = text;
      this.painter.fillRect(0, 0, 1, 1);
      const [red, green, blue, alpha] = this.painter.getImageData(0, 0, 1, 1).data;
      this.colors.set(text, [red, green, blue, alpha / 255]);
    }
    return this.colors.get(text);
  },

  mix: ([red, green, blue, alpha], ground) =>
    [...[red, green, blue].map((value, i) => value * alpha + ground[i] * (1 - alpha)), 1],

  differ({ ink, ground }) {
    const seen = this.mix(ink, ground);
    return Math.hypot(...[0.3, 0.59, 0.11].map((weight, i) => Math.sqrt(weight) * (seen[i] - ground[i]))) >= this.least.difference;
  },

  size({ localName, style: { fontSize } }, outer) {
    if (/^(small|su[bp])$/.test(localName) && !fontSize || fontSize === 'smaller')
      return outer / 1.2;
    const [, number, unit] = /^([\d.]+)([a-z%]+)$/.exec(fontSize) ?? [];
    const relative = { em: outer, '%': outer / 100, ex: outer / 2, ch: outer / 2 };
    return number ? number * (this.lengths[unit] ?? relative[unit]) : fontSize.includes('(') ? 0 : outer;
  },
};
