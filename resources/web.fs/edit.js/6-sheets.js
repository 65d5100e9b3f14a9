// Some programs drop the style sheet of a quoted mail, and others follow its rules for small screens. By either, its sender could
// have them read in the person's name what the person hasn't seen. So what the sheet makes of each element here is written at the
// element itself, and the sheet goes.
const Sheets = {
  most: 2e6, // comparisons of a selector with an element. Beyond, the person sees the mail without its sheet, too
  mostStyle: 1e7, // in all. Pictures in the sheet may be large

  settle(root) {
    const styles = [...root.querySelectorAll('.zorvan-mail style')];
    if (!styles.length)
      return;
    Fold.sheet.disabled = true; // the engine is slow to tell how something looks that isn't drawn
    const looks = this.read(root, styles.flatMap(style => this.rulesOf(style.sheet)));
    styles.forEach(style => style.remove());
    const changes = looks.map(([element, look]) => {
      const plain = element.computedStyleMap();
      return [element, look.filter(([name, value]) => String(plain.get(name)) !== value)];
    });
    for (const [element, look] of changes)
      look.forEach(([name, value]) => element.style.setProperty(name, value));
    Fold.sheet.disabled = false;
  },

  rulesOf: holder => [...holder.cssRules].flatMap(rule => rule instanceof CSSMediaRule ? Sheets.rulesOf(rule) : rule),

  // What the rules speak of, as it is here by all of them.
  read(root, rules) {
    const declared = new Map();
    if (rules.length * root.getElementsByTagName('*').length > this.most)
      return [];
    for (const { selectorText, style } of rules)
      for (const element of root.querySelectorAll(selectorText))
        declared.set(element, new Set([...declared.get(element) ?? [], ...style]));
    let room = this.mostStyle;
    return [...declared].map(([element, names]) => {
      const computed = element.computedStyleMap();
      const look = room > 0 ? [...names].map(name => [name, String(computed.get(name))]) : [];
      room -= look.join().length;
      return [element, look.filter(([, value]) => !/url\("(?!https?:|data:)/i.test(value))];
    });
  },
};
