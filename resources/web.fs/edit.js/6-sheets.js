// Some programs drop the style sheet of a quoted mail, and others follow its rules for small screens. By either, its sender could
// have them read in the person's name what the person hasn't seen. So what the sheet makes of each element here is written at the
// element itself, and the sheet goes.
const Sheets = {
  patience: 2000, // milliseconds, of which a newsletter needs a few. Beyond, the person sees the mail without its sheet, too
  mostStyle: 1e7, // in all. Pictures in the sheet may be large

  settle(root) {
    const styles = [...root.querySelectorAll('.zorvan-mail style')];
    if (!styles.length)
      return;
    const time = { end: performance.now() + this.patience, isOver: () => performance.now() > time.end };
    Fold.sheet.disabled = true; // the engine is slow to tell how something looks that isn't drawn
    // Without the sheet, all would go on looking as by it for a moment.
    root.querySelectorAll('[style*=transition i]').forEach(element => element.style.removeProperty('transition'));
    const rules = styles.flatMap(style => this.rulesOf(style.sheet));
    const looks = this.read(root, rules, time), boxes = this.findBoxesOfFloats(root, rules, time);
    styles.forEach(style => style.remove());
    const before = looks.map(([{ style }]) => [style, style.cssText]);
    let changes; // others inherit what is written at one element, so there may be more to write then
    do {
      changes = looks.flatMap(([element, look]) => {
        if (time.isOver())
          return [];
        const computed = element.computedStyleMap();
        return [...look].filter(([name, value]) => String(computed.get(name)) !== value).map(change => [element, look, ...change]);
      });
      for (const [element, look, name, value] of changes) {
        if (time.isOver())
          break;
        element.style.setProperty(name.replace(/^(text-decoration)-line$/, '$1'), value); // as all programs know it
        look.delete(name);
      }
    } while (changes.length && !time.isOver());
    if (time.isOver()) { // half of it could hide words
      before.forEach(([style, text]) => { style.cssText = text; });
      Fold.open(); // and all of it may have hidden some, which would go out unseen
    } else {
      boxes.forEach(box => box.insertAdjacentHTML('beforeend', '<span style="display: block; clear: both"></span>'));
    }
    Fold.sheet.disabled = false;
  },

  rulesOf: holder => [...holder.cssRules].flatMap(rule => rule instanceof CSSMediaRule ? Sheets.rulesOf(rule) : rule),

  // They are as high as what floats in them, by something behind it that only a sheet can make. Else white words lose their ground.
  findBoxesOfFloats: (root, rules, time) => new Set(rules.flatMap(({ selectorText, style }) =>
    style.clear && selectorText.includes('::after') && !time.isOver() ? [...root.querySelectorAll(selectorText.replaceAll('::after', ':is(*)'))] : [])),

  // What the rules speak of, as it is here by all of them.
  read(root, rules, time) {
    const declared = new Map();
    for (const { selectorText, style } of rules) {
      const names = [...style].filter(name => !/^(transition|text-decoration-[^l])/.test(name));
      for (const element of time.isOver() ? [] : root.querySelectorAll(selectorText)) {
        const known = declared.get(element);
        known ? names.forEach(name => known.add(name)) : declared.set(element, new Set(names));
      }
    }
    let room = this.mostStyle;
    return [...declared].map(([element, names]) => {
      if (room <= 0)
        time.end = 0;
      const computed = element.computedStyleMap();
      const look = time.isOver() ? [] : [...names].map(name => [name, String(computed.get(name))]);
      room -= look.join().length;
      return [element, new Map(look.filter(([, value]) => !/url\("(?!https?:|data:|cid:)/i.test(value)))];
    });
  },
};
