// Some programs drop the style sheet of a quoted mail, and others follow its rules for small screens. By either, its sender could
// have them read in the person's name what the person hasn't seen. So words that the sheet hides here go, what it shows is shown
// by the element itself, and rules for other screens are left out.
const Sheets = {
  most: 2e6, // comparisons of a selector with an element. Beyond, the person sees the mail without its sheet, too
  // What hides words, or shows what an element's own style hides.
  telling: [
    /(^|; )(display: none|visibility|opacity|text-indent: -|margin(-left|-top)?: [^;]*-|(max-)?(height|width): [0-3]\D)/,
    /(^|; )(font(-size)?: ([^;]* )?[0-3]\D|(-webkit-text-fill-)?color: (white|transparent|rgba|rgb\(2[2-5]\d, 2[2-5]\d))/,
    /(^|; )(display|max-height|font-size): [^;]*!/,
  ],
  hiding: ['display', 'visibility', 'opacity', 'max-height', 'font-size'],

  settle(root) {
    Fold.sheet.disabled = true; // what is folded has no sizes
    for (const style of root.querySelectorAll('.zorvan-mail style')) {
      const mail = style.closest('.zorvan-mail'), dropped = [];
      const selectors = ['[hidden]', ...this.take(style.sheet, dropped)].join();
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
    Fold.sheet.disabled = false;
  },

  // The selectors of the telling rules.
  take(holder, dropped) {
    const selectors = [];
    for (let i = holder.cssRules.length; i-- > 0;) {
      const rule = holder.cssRules[i];
      if (rule instanceof CSSMediaRule)
        matchMedia(rule.conditionText).matches ? selectors.push(...this.take(rule, dropped)) : dropped.push(holder.deleteRule(i));
      else if (this.telling.some(pattern => pattern.test(rule.style.cssText)))
        selectors.push(rule.selectorText);
    }
    return selectors;
  },

  isGone(element, look) {
    const isBelow = (least, ...names) => names.some(name => parseFloat(look[name]) < least);
    return look.display === 'none' || isBelow(0.1, 'opacity') || isBelow(-500, 'marginLeft', 'marginTop') || this.isClipped(element, look);
  },

  isClipped(element, look) {
    if (look.overflowY === 'visible' || /^(inline|table.*)$/.test(look.display)) // these grow with their words
      return false;
    // What holds nothing but pictures is empty until they have come, so only the size counts that it was given.
    const size = element.textContent.trim() ? name => parseFloat(look[name]) : name => element.computedStyleMap().get(name).value;
    return ['max-height', 'max-width', 'height', 'width'].some(name => size(name) < 4);
  },

  judge(element, grounds, steps) {
    const { style } = element, look = getComputedStyle(element);
    if (this.isGone(element, look)) {
      steps.push(() => style.setProperty('display', 'none', 'important'));
      return;
    }
    const shown = this.hiding.filter(name => /^(none|hidden|collapse|0)/.test(style.getPropertyValue(name)))
      .map(name => [name, look.getPropertyValue(name), 'important']);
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
    return look.visibility === 'visible' && parseFloat(look.fontSize) >= Visible.least.size && parseFloat(look.textIndent) > -500 &&
           (!ground || Visible.differ({ ink: Visible.color(look.webkitTextFillColor), ground }));
  },

  // Nobody can say how dark a picture is.
  ground(element, known) {
    if (!known.has(element)) {
      const { backgroundColor, backgroundImage } = getComputedStyle(element);
      const around = element.parentElement.closest('.zorvan-mail') ? this.ground(element.parentElement, known) : [255, 255, 255, 1];
      known.set(element, backgroundImage === 'none' && around ? Visible.mix(Visible.color(backgroundColor), around) : null);
    }
    return known.get(element);
  },
};
