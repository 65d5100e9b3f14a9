// What is pasted or dropped is written anew from lists of what a mail may hold. The engine alone would let frames,
// forms, local files and the parts of other mails through.
const Clean = {
  elements: new Set(`a abbr address b bdi big blockquote br caption center cite code col colgroup dd del div dl dt
    em font h1 h2 h3 h4 h5 h6 hr i img ins kbd li mark ol p pre q s samp small span strike strong sub sup table tbody td
    tfoot th thead tr tt u ul var wbr`.split(/\s+/)),
  tracked: { del: 's', ins: 'u' }, // "Strike through" and "Underline" can end only what they could have begun
  blocks: 'article, aside, figcaption, figure, footer, header, main, nav, section',
  goWithContent: 'script, style, title, iframe, frame, embed, applet, svg, math, template, input, select, textarea',
  attributes: new Set(`align alt bgcolor border cellpadding cellspacing color colspan dir face height lang rowspan size
    span start title type valign width`.split(/\s+/)),
  measures: { border: 'border-width', cellpadding: 'padding', cellspacing: 'border-spacing', height: 'height', size: 'padding', width: 'width' },
  pictures: /^(https?:|data:image\/(png|jpeg|gif|webp|bmp);base64,)/i,
  // Where an office program puts those of a copied text. CPictureFiles::StoreFile refuses what leads to another file from there.
  officePictures: /^file:\/\/\/[^?#]*\/lu\w+\.tmp\/lu\w+_[\da-f]{12,16}\.(png|jpg|gif)$/,
  // What web pages, office programs and spreadsheets need to look right in a letter. Any other style may hide words from the person.
  styles: new RegExp(`^(${`align-items background-color (-webkit-)?border-.*(collapse|color|radius|spacing|style|width) box-sizing
    caption-side clear color (column|row)-gap direction display flex-.* float font-(family|size|stretch|style|variant.*|weight)
    grid-(auto|template).* ((min|max)-)?(height|width) justify-content letter-spacing line-height list-style-.* (margin|padding)-.*
    object-fit overflow-wrap table-layout text-(align|decoration.*|indent|transform|wrap.*) unicode-bidi vertical-align
    white-space.* word-(break|spacing)`.split(/\s+/).join('|')})$`),
  displays: new RegExp(`^(${`block flex flow-root grid inline(-(block|flex|grid|table))? list-item
    table(-(caption|cell|row|(row|header|footer)-group))?`.split(/\s+/).join('|')})$`),
  functions: /^(rgba?|hsla?|calc)$/, // nothing that draws: words could have the colour of what lies behind them
  mostStyle: 1e7, // in all, which no honest sheet comes near
  patience: 2000, // milliseconds for all rules, of which an honest sheet needs a few
  // The bullets of word processors are letters in a font that others lack.
  symbols: { l: '●', n: '■', q: '□', v: '❖', u: '◆', 'Ø': '➢', 'ü': '✓', '§': '▪', '·': '•', '\uf0b7': '•', '\uf0a7': '▪', '\uf0d8': '➢', '\uf0fc': '✓' },
  // Who copies a number that is drawn from its end would get another one than they see.
  inOrder: text => text.replaceAll('\u202d', '\u202a').replaceAll('\u202e', '\u202b'),
  isSymbol: element => /^["']?(wingdings|symbol)/i.test(element.closest?.('[style*="font-family" i], font[face]')?.style.fontFamily ||
                                                        (element.closest?.('font[face]')?.getAttribute('face') ?? '')),
  ownPictures: new Map(), // by key, as they were when something was copied
  ownLinks: new Set(), // the names of those outside the quotes, at that time
  lent: new Map(), // the addresses of quoted pictures, by what they were copied as
  mostWait: 3000, // milliseconds that the person waits for them, which are enough for fifty photos
  photo: 1e5, // pixels from which on a picture would be many times as large without loss

  sites: /(?:https?:\/\/|(?<![\p{L}\p{N}])www\.|(?<=[\p{L}\p{N}])@)((?:[\p{L}\p{N}-]{1,63}\.){1,30}\p{L}[\p{L}\p{N}-]*)/gu,
  // Without a sign that it is one, and no file or piece of a program.
  onlySite: new RegExp(String.raw`^[^\p{L}\p{N}]*(?!\d+\.\p{Lo})((?:[\p{L}\p{N}][\p{L}\p{N}-]*\.)+(?:app|bank|biz|com|edu|example|gov|info|net|org|shop|` +
    String.raw`(?!cs|go|gz|js|md|py|rb|sh|ts|vb)\p{L}{2}))(?!\.?[\p{L}\p{N}-])\S*$`, 'u'),

  isLink: address => /^(https?:|mailto:|tel:|#)/i.test(address),
  withoutName: address => address.replaceAll(NAME_SIGN, PARTED_SIGN),
  wordsOf: link => link.innerText.replace(/\p{Cf}/gu, '').trim(),
  nameOf: link => `${link.href} ${Clean.wordsOf(link)}`,
  // A page may know where a file of the person's lies, but not what marks the picture.
  keyOf: (picture, address = picture.src) => `${picture.getAttribute(PICTURE_ID) ?? ''} ${address}`,

  rememberPictures() {
    for (const picture of document.images)
      this.ownPictures.set(this.keyOf(picture), workshop.importNode(picture));
    const files = [...body.querySelectorAll(`img[${PICTURE_ID}][src^="file:" i]`)].map(picture => this.keyOf(picture));
    tell('copied', [...new Set(files)].join('\n'));
    this.lendPictures();
  },

  rememberLinks() {
    for (const link of body.querySelectorAll('a[href]'))
      if (!isQuoted(link) && !link.closest(`.${STRANGERS_MAIL}`))
        this.ownLinks.add(this.nameOf(link));
  },

  // No other mail may show the parts of the quoted one, so their addresses give way to what they show until the engine
  // has copied the selection, which it does after the event. It is all or none: nobody would miss the last of many.
  lendPictures() {
    const selection = getSelection(), contents = new Map(), end = performance.now() + this.mostWait;
    for (const picture of body.querySelectorAll('img[src^="cid:" i]')) {
      if (picture.naturalWidth && selection.containsNode(picture))
        contents.set(picture, this.contentOf(picture));
      if (performance.now() > end)
        return;
    }
    for (const [picture, content] of contents) {
      const address = picture.getAttribute('src');
      this.lent.set(content, picture.src);
      picture.setAttribute('src', content);
      setTimeout(() => picture.setAttribute('src', address));
    }
  },

  contentOf(picture) {
    const { naturalWidth: width, naturalHeight: height } = picture, isPhoto = width * height > this.photo;
    const canvas = Object.assign(workshop.createElement('canvas'), { width, height }), context = canvas.getContext('2d');
    if (isPhoto) { // its format knows no transparency
      context.fillStyle = 'white';
      context.fillRect(0, 0, width, height);
    }
    context.drawImage(picture, 0, 0);
    return canvas.toDataURL(isPhoto ? 'image/jpeg' : 'image/png');
  },

  // They may have been copied in another window.
  askForPictures() {
    tell('askForCopied', '', (keys = '') => {
      for (const key of keys.split('\n').filter(key => key && !this.ownPictures.has(key))) {
        const picture = workshop.createElement('img');
        markOwn(picture);
        this.ownPictures.set(key, picture);
      }
    });
  },

  // An element that holds the result. Pictures with their data in the address are still to be stored. `words` are those
  // that came along without format.
  html(text, words = '') {
    const source = new DOMParser().parseFromString(text, 'text/html');
    for (const element of source.querySelectorAll('[style*="white-space-collapse: preserve"]')) // as newer browsers write it
      element.style.whiteSpace = 'pre-wrap';
    this.inlineSheets(source);
    const result = workshop.createElement('div');
    this.copyChildren(source.body, result);
    this.makeLists(result);
    this.breakLines(result, words);
    this.writeCase(result);
    for (const box of result.querySelectorAll('[style*="display: flex"], [style*="display: grid"]')) {
      if (box.childNodes.length < 2) // or the next lines of the person would stand beside it
        box.style.display = 'block';
      for (const part of [...box.children].filter(({ localName }) => box.localName === 'div' && localName === 'span')) // which the engine would join
        part.replaceWith(this.asBlock(part));
    }
    this.unframePictures(result);
    Visible.whileShown(result, () => {
      Visible.ensure(result);
      result.querySelectorAll('a[href]:not([href^="#"])').forEach(link => this.correct(link));
    });
    return result;
  },

  // Not every browser copies the list together with its items. All that the person writes on below would be one, too.
  makeLists(root) {
    for (const item of root.querySelectorAll('li')) {
      if (item.parentElement.matches('ol, ul'))
        continue;
      while (/^\s*$/.test(item.previousSibling?.data))
        item.previousSibling.remove();
      const before = item.previousSibling, list = before?.nodeName === 'UL' ? before : workshop.createElement('ul');
      item.replaceWith(list);
      list.append(item);
    }
  },

  // As online editors put them around each. What is written on behind the last one would have to fit in there, too.
  unframePictures(root) {
    const fitted = 'img:is([style*="%"], [width$="%"])';
    for (const frame of root.querySelectorAll('span[style*="inline-block"]'))
      if (!frame.textContent.trim() && frame.querySelector('img') && !frame.querySelector(fitted))
        ['display', 'width', 'min-height'].forEach(property => frame.style.removeProperty(property));
  },

  // A heading that is only shown in capitals would have all in capitals that the person writes on behind it.
  writeCase(root) {
    const styled = '[style*="text-transform"]';
    const changes = {
      uppercase: text => text.toUpperCase(),
      lowercase: text => text.toLowerCase(),
      capitalize: text => text.replace(/(?<![\p{L}\p{M}\p{N}'’])\p{L}/gu, letter => letter.toUpperCase()),
    };
    const elements = root.querySelectorAll(styled);
    for (const walk = document.createTreeWalker(root, NodeFilter.SHOW_TEXT); elements.length && walk.nextNode();) {
      const text = walk.currentNode, change = changes[text.parentElement.closest(styled)?.style.textTransform];
      if (change)
        text.data = change(text.data);
    }
    elements.forEach(element => element.style.removeProperty('text-transform'));
  },

  // Either may begin with the country's.
  namesOtherNumber(words, called) {
    const [shown, number] = [words, called.split(/[;,]/)[0]].map(text => text.replace(/\(0\)|\D/g, '').replace(/^0+/, ''));
    const isAmongOthers = number.length > 8 && shown.includes(number.slice(-9)); // as before an extension, or behind hours
    return shown.length > 4 && !number.endsWith(shown) && !isAmongOthers && (number.length < 7 || !shown.endsWith(number));
  },

  // Its words name another site or person. Here nobody sees where it leads, and a friend would follow it in good faith. Mail
  // programs make links of such words, which then lead where they say. A headline may speak of "Shop.com".
  misleads(link) {
    const siteOf = href => `.${Object.assign(workshop.createElement('a'), { href }).hostname.replace(/^www\./, '')}`;
    // A browser takes some other signs for a dot, too, and the person does so with more of them.
    const words = this.wordsOf(link).replace(/[\u2006-\u200a\u202f\u205f]/g, '').normalize('NFKC').toLowerCase()
      .replace(/(?<=[a-z\d])[。\ua4f8](?=[a-z])/g, '.');
    if (link.protocol === 'tel:' && this.namesOtherNumber(words, unescape(link.pathname)))
      return true;
    const named = [...words.matchAll(this.sites), this.onlySite.exec(words) ?? []].flatMap(([, site]) => site ?? []);
    if (link.protocol === 'mailto:' && named.length)
      return /@|%40/.test(link.search) || !words.split(/[\s"'(),:;<>[\]„“”‚‘’«»]+/).includes(unescape(link.pathname).toLowerCase());
    const site = siteOf(link.href), others = named.map(name => siteOf(`http://${name}`));
    return others.some(other => !site.endsWith(other) && !other.endsWith(site));
  },

  // A shared file or an offer may be called like a site, too, so no link gets lost. Who reads the words sees where it leads.
  correct(link, copy = link) {
    if (!this.misleads(link) || this.ownLinks.has(this.nameOf(link)))
      return;
    const words = this.wordsOf(link);
    if (/(…|\.{3})$/.test(words)) { // as chats cut them off, whose links lead there over their own site
      copy.textContent = link.href;
    } else if (/^(https?:\/\/|www\.)[^\s/@]+(\/\S*)?$/i.test(words)) {
      copy.setAttribute('href', this.withoutName(words.replace(/^www/i, 'http://$&')));
    } else {
      copy.before(...copy.childNodes, ' ');
      copy.textContent = `(${link.host ? `${link.origin}/…` : link.href})`;
    }
  },

  // Word processors and spreadsheets state their formats in style sheets, which would restyle the whole mail.
  inlineSheets(source) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync([...source.querySelectorAll('style')].map(style => style.textContent).join('\n'));
    const styles = new Map();
    const end = performance.now() + this.patience;
    let room = this.mostStyle;
    for (const { selectorText, style: { cssText } } of [...sheet.cssRules].filter(rule => rule instanceof CSSStyleRule))
      for (const element of performance.now() < end ? this.find(source, selectorText) : []) {
        if ((room -= cssText.length) < 0)
          break;
        styles.set(element, (styles.get(element) ?? '') + cssText);
      }
    for (const [element, style] of styles)
      if (!(element instanceof HTMLFormElement))
        element.setAttribute('style', style + (element.getAttribute('style') ?? ''));
  },
  // For "~" and its like the engine compares each element with all beside it: a minute for a page of 20,000.
  find(source, selector) {
    try {
      return /~|:(?!link|visited)/.test(selector) ? [] : source.querySelectorAll(selector);
    } catch { // a sheet may have selectors that are none here
      return [];
    }
  },

  // Not every browser tells that a text shows its line ends, as those of chats do. Then only the plain words have them.
  breakLines(root, words) {
    root.normalize();
    const texts = [], end = performance.now() + this.patience;
    const isInline = node => Boolean(node) && !node.matches?.(`${Bulk.blocks}, dl, hr, img, ol, ul`);
    for (const walk = document.createTreeWalker(root, NodeFilter.SHOW_TEXT); walk.nextNode();)
      texts.push(walk.currentNode);
    for (const text of texts) {
      let lines = isInline(text.previousSibling) ? text.data : text.data.trimStart();
      if (!isInline(text.nextSibling))
        lines = lines.trimEnd();
      if (!lines.trim() || !lines.includes('\n') || performance.now() > end || !words.includes(lines) ||
          text.parentElement.closest('pre, [style*="white-space: pre"]'))
        continue;
      const [before, after] = text.data.split(lines);
      text.replaceWith(before, ...lines.split('\n').flatMap((line, i) => i ? [document.createElement('br'), line] : line), after);
    }
  },

  copyChildren(from, to) {
    // The children of a form can take the names of its properties.
    for (const node of Object.getOwnPropertyDescriptor(Node.prototype, 'childNodes').get.call(from)) {
      if (node instanceof Text) {
        const text = this.inOrder(node.data);
        to.append(!(from instanceof HTMLFormElement) && this.isSymbol(from) ? text.replace(/./g, sign => this.symbols[sign] ?? sign) : text);
      } else if (node instanceof HTMLFormElement) {
        this.copyChildren(node, to);
      } else if (node instanceof HTMLImageElement) {
        // Chats show an emoji by a background that a sheet gives to an empty picture.
        to.append(EMOJI.test(node.alt) ? node.alt : this.picture(node) ?? '');
      } else if (node instanceof Element && !node.matches(this.goWithContent) && node.style?.display !== 'none') {
        const script = !to.closest('sup, sub') && node.localName === 'span' && { super: 'sup', sub: 'sub' }[node.style.verticalAlign];
        const name = node.matches(this.blocks) ? 'div' : script || (this.tracked[node.localName] ?? node.localName);
        this.copyChildren(node, this.elements.has(name) ? to.appendChild(this.element(node, name)) : to);
      }
    }
  },

  asBlock(element) {
    const block = workshop.createElement('div');
    for (const { name, value } of element.attributes)
      block.setAttribute(name, value);
    block.append(...element.childNodes);
    return block;
  },

  element(source, name) {
    const copy = workshop.createElement(name);
    for (const attribute of source.attributes)
      if (this.attributes.has(attribute.name) && !this.removes(this.measures[attribute.name] ?? '', `${attribute.value}px`))
        copy.setAttribute(attribute.name, attribute.value);
    if (source.matches(`br.${LINE_END}`))
      copy.className = LINE_END;
    if (name === 'blockquote' && copy.getAttribute('type') === 'cite')
      copy.setAttribute(PASTED_QUOTE, '');
    const link = source.getAttribute('href')?.trim();
    if (name === 'a' && link && this.isLink(link))
      copy.setAttribute('href', this.withoutName(link));
    for (const property of source.style) {
      const value = source.style.getPropertyValue(property);
      if (/^su[bp]$/.test(name) && /^(font-size|line-height|vertical-align)$/.test(property))
        continue; // what is written on behind it would be as small
      if (name === 'span' && property === 'vertical-align' && value === 'baseline')
        continue; // as it is by itself. The engine would give it to the raised letters within
      if (this.isStyle(property, value)) // what follows would cover the words that have no room
        copy.style.setProperty(property === 'height' && name !== 'img' ? 'min-height' : property, value);
    }
    this.letWrap(copy);
    return copy;
  },

  // What the person writes on there would stay on one line, however long.
  letWrap({ localName, style }) {
    if (style.whiteSpace === 'pre' || (localName === 'pre' && !style.whiteSpace))
      style.whiteSpace = 'pre-wrap';
    else if (style.whiteSpace === 'nowrap' && !/^(table|tbody|td|th|tr)$/.test(localName)) // it keeps a price in its column
      style.whiteSpace = '';
  },

  // Colours, sizes, places and hanging first lines are seen to by Visible.
  hides: (property, value) => (property === 'display' && !Clean.displays.test(value)) ||
                              (property === 'text-decoration-thickness' && /\d/.test(value)),

  lengths: { px: 1, pt: 4 / 3, pc: 16, in: 96, cm: 96 / 2.54, mm: 96 / 25.4, q: 96 / 101.6, rem: 16 },

  // Whether words would end up far from those before them, where nobody looks for them.
  removes(property, value) {
    const most = /^(margin|padding|text-indent|line-height|vertical-align|(row|column)-gap|(letter|word)-spacing|(-webkit-)?border-.*(width|spacing))/.test(property) ? 200 :
      /(width|height|(block|inline)-size|basis)$|^grid-(template|auto)/.test(property) ? 4000 : Infinity;
    const lengths = { ...this.lengths, '%': property === 'line-height' ? 0.16 : 4 };
    return [...value.matchAll(/([\d.]+(?:e\+?\d+)?)([a-z%]*)/g)].some(([, number, unit]) => number * (lengths[unit] ?? 16) > most);
  },

  isStyle(property, value) {
    return this.styles.test(property) && !this.hides(property, value) && !this.removes(property, value) &&
           !/-(reverse|override)$/.test(value) && // the caret is shown behind the last words, so that none may stand below these
           (property.startsWith('font') || !value.includes('"')) && // few programs show the words that a list has as its marks
           !(/^(margin|(letter|word)-spacing)/.test(property) && value.includes('-')) && !/[<\\]|\dvh\b/.test(value) &&
           [...value.matchAll(/(?<![\w-])([\w-]*)\(/g)].every(([, name]) => this.functions.test(name));
  },

  // Nobody sees it on its page, whose owner would learn from it when a friend reads the mail.
  countsReaders({ style, attributes }, address) {
    const dots = /^\s*[0-3](\.\d+)?(px|pt)?\s*$/;
    const [width, height] = ['width', 'height'].map(side => style[side] || attributes[side]?.value || 'auto');
    return /^http/i.test(address) && (style.display === 'none' || (dots.test(width) && (height === 'auto' || dots.test(height))));
  },

  picture(source) {
    const written = source.getAttribute('src')?.trim() ?? '', address = this.lent.get(written) ?? written;
    const own = this.ownPictures.get(this.keyOf(source, address));
    if (!own && ((!this.pictures.test(address) && !this.officePictures.test(address)) || this.countsReaders(source, address)))
      return null;
    const copy = this.element(source, 'img');
    copy.setAttribute('src', address);
    if (!own) // where a picture stays away, a friend would read the page's words as the person's own
      removeSubstitute(copy);
    for (const mark of [PICTURE_ID, 'class', 'data-replace'].filter(mark => own?.hasAttribute(mark)))
      copy.setAttribute(mark, own.getAttribute(mark));
    return copy;
  },
};

