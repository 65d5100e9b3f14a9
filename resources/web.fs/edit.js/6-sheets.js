// Some programs drop the style sheet of a quoted mail, and others follow its rules for small screens. By either, its sender could
// have them read in the person's name what the person hasn't seen. So words that the sheet hides here go, what it shows is shown
// by the element itself, and rules for other screens do neither.
const Sheets = {
  most: 2e6, // comparisons of a selector with an element. Beyond, the person sees the mail without its sheet, too
  // A rule that hides words, or shows what an element's own style hides.
  telling: /(^|; )(display: none|visibility|opacity|(max-)?height: [0-3]\D|font-size: [0-3]\D|color: (white|transparent|rgba|rgb\(2[2-5]\d, 2[2-5]\d)|(display|max-height|font-size|color): [^;]*!)/,
  hiding: ['display', 'visibility', 'opacity', 'max-height', 'font-size', 'color'],

  settle(root) {
    for (const style of root.querySelectorAll('.zorvan-mail style')) {
      const mail = style.closest('.zorvan-mail'), dropped = [];
      const selectors = ['[hidden]', ...this.take(style.sheet, true, dropped)].join();
      if (selectors.split(',').length * mail.getElementsByTagName('*').length > this.most) {
        style.remove();
        continue;
      }
      const steps = [], grounds = new Map();
      let last = null;
      for (const element of mail.querySelectorAll(selectors))
        if (!last?.contains(element))
          this.judge(last = element, grounds, steps);
      steps.forEach(step => step()); // a change between two looks would have the engine reckon all styles anew
      if (dropped.length)
        style.textContent = [...style.sheet.cssRules].map(rule => rule.cssText).join('\n').replaceAll('<', '\\3c ');
    }
  },

  // The selectors of the telling rules that hold here. The others are dropped.
  take(holder, holdsHere, dropped) {
    const selectors = [];
    for (let i = holder.cssRules.length; i-- > 0;) {
      const rule = holder.cssRules[i];
      if (rule instanceof CSSMediaRule)
        selectors.push(...this.take(rule, holdsHere && matchMedia(rule.conditionText).matches, dropped));
      else if (this.telling.test(rule.style.cssText))
        holdsHere ? selectors.push(rule.selectorText) : dropped.push(holder.deleteRule(i));
    }
    return selectors;
  },

  judge(element, grounds, steps) {
    const { style } = element, look = getComputedStyle(element);
    const isClipped = look.overflowY !== 'visible' && ['maxHeight', 'height'].some(name => parseFloat(look[name]) < 4);
    if (look.display === 'none' || look.opacity < 0.1 || isClipped) {
      steps.push(() => style.setProperty('display', 'none', 'important'));
      return;
    }
    const shown = this.hiding.filter(name => style.getPropertyValue(name)).map(name => [name, look.getPropertyValue(name), 'important']);
    const words = [...element.childNodes].filter(node => node instanceof Text && node.data.trim());
    const unseen = words.length && !this.isLegible(element, look, grounds) ? words : [];
    steps.push(() => {
      element.hidden = false;
      shown.forEach(declaration => style.setProperty(...declaration));
      unseen.forEach(text => { text.data = ''; });
    });
    for (const child of element.children)
      this.judge(child, grounds, steps);
  },

  isLegible(element, look, grounds) {
    const ground = this.ground(element, grounds);
    return look.visibility === 'visible' && parseFloat(look.fontSize) >= Visible.least.size &&
           (!ground || Visible.differ({ ink: Visible.color(look.color), ground }));
  },

  // Nobody can say how dark a picture is.
  ground(element, known) {
    if (!known.has(element)) {
      const { backgroundColor, backgroundImage } = getComputedStyle(element);
      const around = element.parentElement ? this.ground(element.parentElement, known) : [255, 255, 255, 1];
      known.set(element, backgroundImage === 'none' && around ? Visible.mix(Visible.color(backgroundColor), around) : null);
    }
    return known.get(element);
  },
};
