// The mail's text for programs that show no HTML.
const PlainText = {
  blocks: /^(address|blockquote|caption|center|dd|div|dl|dt|h[1-6]|hr|li|ol|p|pre|table|tr|ul)$/,

  of(root) {
    this.lines = [];
    this.line = null;
    this.endsInBlank = false; // the line; to ask it takes longer the longer it is
    this.numbers = new Map(); // of the lists' next items
    this.marks = []; // of the quotes and list items around: what stands before their next line, and before the rest
    this.children(root, false);
    this.endLine();
    return this.lines.join('\n').replace(/\n{3,}/g, '\n\n').trim();
  },

  write(text) {
    if (this.line === null || this.endsInBlank)
      text = text.replace(/^ /, '');
    if (!text)
      return;
    this.line = (this.line ?? '') + text;
    this.endsInBlank = text.endsWith(' ');
  },
  endLine(evenEmpty = false) {
    if (this.line === null && !evenEmpty)
      return;
    const prefix = this.marks.map(mark => mark.next).join('');
    this.marks.forEach(mark => { mark.next = mark.rest; });
    this.lines.push((prefix + (this.line ?? '')).replaceAll('\u00a0', ' ').trimEnd());
    this.line = null;
  },

  children(parent, keepBlanks) {
    for (const node of parent.childNodes) {
      if (node instanceof Element)
        this.element(node, keepBlanks || node.localName === 'pre' || /^pre/.test(node.style.whiteSpace));
      else if (node instanceof Text && !keepBlanks)
        this.write(node.data.replace(/[ \t\r\n]+/g, ' '));
      else if (node instanceof Text)
        node.data.split('\n').forEach((line, index) => {
          if (index)
            this.endLine(true);
          this.write(line.replaceAll(' ', '\u00a0'));
        });
    }
  },

  element(element, keepBlanks) {
    const name = element.localName;
    if (name === 'br')
      return this.endLine(true);
    if (name === 'style' || element.style.display === 'none')
      return;
    const isBlock = this.blocks.test(name), mark = this.markOf(element);
    if (isBlock)
      this.endLine();
    if (mark)
      this.marks.push(mark);
    this.children(element, keepBlanks);
    this.write(this.after(element));
    if (isBlock)
      this.endLine();
    if (mark)
      this.marks.pop();
    if (name === 'p')
      this.endLine(true);
  },

  markOf(element) {
    if (element.localName === 'blockquote') {
      const mark = element.style.borderStyle === 'none' && !element.hasAttribute('type') ? '    ' : '> '; // or indented
      return { next: mark, rest: mark };
    }
    if (element.localName !== 'li')
      return null;
    const list = element.parentElement;
    if (list.localName !== 'ol')
      return { next: '- ', rest: '  ' };
    const number = this.numbers.get(list) ?? list.start, next = `${number}. `;
    this.numbers.set(list, number + 1);
    return { next, rest: ' '.repeat(next.length) };
  },

  after(element) {
    if (/^t[dh]$/.test(element.localName))
      return ' ';
    const link = element.localName === 'a' ? element.getAttribute('href') ?? '' : '';
    const address = link.replace(/^(mailto:|tel:|#.*)/i, '');
    return address && !this.says(element.textContent.trim(), address, /^tel:/i.test(link)) ? ` <${address}>` : '';
  },

  // People write a number with blanks, and with the zero that it begins with at home. To look for endless words takes endless time.
  says(words, address, isNumber) {
    const LONGEST = 2000;
    const digits = text => text.replace(/\(0\)|^\D*0+|\D/g, '');
    return address.slice(0, LONGEST).includes(words) || isNumber && digits(words) && digits(address).endsWith(digits(words));
  },
};

// About as much as its tile shows. In full, the name of a forwarded file could say what the person doesn't.
const shortName = name => name.replace(/^(.{20}).{2,}(.{11})$/su, '$1…$2');

const qzt_cloudfile = {
  records: [],

  setfloudFile(list) { this.records = list ? JSON.parse(list) : []; },

  // Links for the reader, and the records for a mail program that knows them.
  block() {
    const block = workshop.createElement('div');
    block.setAttribute('data-cloud-files', JSON.stringify(this.records));
    block.style.margin = '12px 0';
    for (const { filename, url } of this.records.filter(record => /^https?:/i.test(record.url)))
      block.appendChild(workshop.createElement('div'))
        .append(Object.assign(workshop.createElement('a'), { href: url, textContent: shortName(filename) }));
    return block;
  },
};

// The key of a stored mail's part, from its address.
const partOf = address => address.slice('cid:'.length).split('#')[0].replace(/(%[0-9a-f]{2})+/gi, run => {
  try {
    return decodeURIComponent(run);
  } catch {
    return run;
  }
});

// The keys of the stored mails' parts that the text shows. What only reads like an address, in a string or within another
// address, is none: by that a stranger's mail could take the parts of others along.
function storedParts(root) {
  const addresses = [], strings = /"[^"\\]*(?:\\.[^"\\]*)*"|'[^'\\]*(?:\\.[^'\\]*)*'/.source;
  const pieces = new RegExp(`url\\(\\s*(${strings}|[^"'\\\\)]*(?:\\\\.[^"'\\\\)]*)*)|${strings}|(?:\\\\.)+`, 'gis');
  for (const element of root.querySelectorAll('[src^="cid:" i], [background^="cid:" i]'))
    addresses.push(element.getAttribute('src') ?? element.getAttribute('background'));
  for (const element of root.querySelectorAll('style, [style*="cid:" i]'))
    for (const [, written = ''] of (element.getAttribute('style') ?? element.textContent).matchAll(pieces))
      addresses.push(written.replace(/^["']|["']$/g, '').trim());
  return [...new Set(addresses.filter(address => /^cid:/i.test(address)).map(partOf))];
}

// In a quote, among the links to files, which may come from a forwarded mail, and in the address of any picture.
function partNameSigns(root) {
  if (!root.innerHTML.includes(NAME_SIGN))
    return;
  root.normalize(); // what stood between its halves may have been left out
  for (const walk = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT); walk.nextNode();) {
    const node = walk.currentNode;
    for (const part of node instanceof Text ? [node] : node.attributes)
      if (part.nodeValue.includes(NAME_SIGN) && part.name !== 'data-replace' &&
          (isQuoted(node) || part.name === 'src' || elementOf(node).closest('[data-cloud-files]')))
        part.nodeValue = part.nodeValue.replaceAll(NAME_SIGN, PARTED_SIGN);
  }
}

// Also in a sent mail that is written anew, which is kept like a quote.
function writeGreetings(root) {
  for (const picture of root.querySelectorAll('img[data-replace]'))
    picture.replaceWith(picture.getAttribute('data-replace'));
}

// Who fills in a form that they were sent, or answers behind a question, writes within the quote. Programs fold away what is one.
// A link of the quoted mail, which may not look like one, would lead from the person's own words.
function showAnswers(root) {
  root.querySelectorAll(`a[${ANSWERED}]`).forEach(link => link.replaceWith(...link.childNodes));
  for (const quote of root.querySelectorAll(`[${ANSWERED}]`)) {
    const frame = workshop.createElement('div');
    frame.style.cssText = 'margin: 1em 40px;' + quote.style.cssText; // as a quote stands without a style of its own
    frame.append(...quote.childNodes);
    quote.replaceWith(frame);
  }
}

// Some programs know no "overflow". There, what a quoted mail has at its side would go on beside the words below it.
function endQuotedSides(root) {
  for (const { parentElement: place } of root.querySelectorAll('.zorvan-mail'))
    if (place.querySelector('[align=left i], [align=right i], [style*=float i]'))
      place.insertAdjacentHTML('beforeend', '<div style="font-size:0;line-height:0"><br clear="all"></div>');
}

// A photo is shown no wider than the window, and a logo as its style says. Some mail programs know only the width that is
// written at the picture, and would show a corner of it.
function tellWidth(picture, id) {
  const shown = body.querySelector(`[${PICTURE_ID}="${id}"]`), { width, height } = shown ?? {};
  if (!body.clientWidth || !width)
    return;
  if (/px$/.test(picture.style.maxWidth)) { // which gives way to that of the recipient's window
    picture.style.width = `${width}px`;
    if (picture.hasAttribute('height'))
      picture.setAttribute('height', height);
  } else if (picture.hasAttribute('height')) {
    return;
  }
  if (width < Number(picture.getAttribute('width') ?? shown.naturalWidth)) {
    picture.setAttribute('width', width);
    picture.style.width ||= 'auto'; // all others go on fitting it to their own
  }
}

// Turns the pictures into those of a mail, and answers the files of the person's own by their ids.
function takePictures(root) {
  const files = new Map();
  for (const picture of root.querySelectorAll('img:not([data-replace])')) {
    const id = picture.getAttribute(PICTURE_ID), address = picture.getAttribute('src') ?? '';
    if (id && /^(file|zorvanplugin):/i.test(address)) {
      files.set(id, address);
      tellWidth(picture, id);
      picture.removeAttribute(PICTURE_ID);
      picture.setAttribute('src', 'cid:' + id);
      picture.style.maxWidth = '100%';
    } else if (!/^\s*(https?|cid|data):/i.test(address)) {
      picture.remove();
    }
  }
  return files;
}

// Here each paragraph runs as its first letter does. A recipient's program must be told, as EMailReplyManager.cpp does, too.
function tellDirections(root) {
  const blocks = 'address, blockquote, dd, div, dt, h1, h2, h3, h4, h5, h6, li, ol, p, pre, table, td, th, ul';
  const readsFromRight = text => /^\P{L}*(?=\p{L})[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/u.test(text);
  frameLines(root, blocks, readsFromRight);
  for (const block of root.querySelectorAll(blocks)) {
    if (isQuoted(block) || (block.matches('ul, ol') ? block.dir : block.querySelector(blocks)))
      continue;
    if (readsFromRight(block.textContent))
      block.dir = 'rtl';
    else if (block.closest('[dir]')?.dir === 'rtl') // as of its list, or of a pasted line that it was begun below
      tellFromLeft(block);
  }
}

// What stands in a list stays beside its marker.
function tellFromLeft(block) {
  if (!block.parentElement.closest('ul, ol')) {
    block.dir = 'ltr';
  } else if (!block.matches('ul, ol')) {
    const words = Object.assign(workshop.createElement('span'), { dir: 'ltr' });
    words.append(...block.childNodes);
    block.append(words);
  }
}

// What is written between two parts of a quote, in place of all of a mail, or behind Shift+Enter has no element of its own.
function frameLines(root, blocks, isMeant) {
  const endsLine = node => node instanceof Element && (node.matches(`${blocks}, br, hr`) || node.querySelector(blocks));
  for (const place of [root, ...root.querySelectorAll('div')]) {
    if (isQuoted(place) || place.closest('[dir]') || (place !== root && !place.querySelector(`${blocks}, br`)))
      continue;
    const lines = [[]];
    for (const node of place.childNodes)
      endsLine(node) ? lines.push([]) : lines.at(-1).push(node);
    for (const line of lines.filter(line => isMeant(line.map(node => node.textContent).join('')))) {
      const frame = workshop.createElement('div'), end = line.at(-1).nextSibling;
      line[0].before(frame);
      frame.append(...line);
      if (end?.nodeName === 'BR')
        end.remove();
    }
  }
}

// What nobody sees of each of these texts, as pairs of offsets.
function findUnseen(texts) {
  const range = new Range;
  const isShown = text => {
    range.selectNodeContents(text);
    return range.getClientRects().length && getComputedStyle(text.parentElement).visibility === 'visible';
  };
  let unseen;
  Fold.sheet.disabled = true;
  Fit.atFullSize(() => {
    unseen = new Sight(body).unseenIn(texts).map((parts, i) => isShown(texts[i]) ? parts : [[0, texts[i].length]]);
  });
  Fold.sheet.disabled = false;
  return unseen;
}

// What a stranger's mail hides, and where its links lead, would go out as the person's own words.
function makeLetterHonest(copy) {
  const letter = body.querySelector(`.${STRANGERS_MAIL}`);
  if (!letter?.offsetWidth)
    return;
  const copied = copy.querySelector(`.${STRANGERS_MAIL}`), copies = textsIn(copied);
  const [links, copiedLinks] = [letter, copied].map(place => [...place.querySelectorAll('a[href]:not([href^="#"])')]);
  links.forEach((link, i) => Clean.correct(link, copiedLinks[i]));
  substitutesIn(copied).forEach(removeSubstitute);
  findUnseen(textsIn(letter)).forEach((parts, i) =>
    parts.reverse().forEach(([start, end]) => copies[i].deleteData(start, end - start)));
}

// Who reads a mail's words alone would take what a quoted one hides for the person's own. In the mail it stays, and stays hidden.
function markUnseen(copy) {
  if (!body.offsetWidth)
    return;
  const isMeant = text => isQuoted(text) && !text.parentElement.closest(`.${STRANGERS_MAIL}`);
  const [texts, copies] = [body, copy].map(place => textsIn(place).filter(isMeant));
  findUnseen(texts).forEach((parts, i) => parts.reverse().forEach(([start, end]) => {
    const part = copies[i].splitText(start), mark = workshop.createElement('span');
    part.splitText(end - start);
    mark.setAttribute(UNSEEN, '');
    part.replaceWith(mark);
    mark.append(part);
  }));
}

// Answers the mail without what is marked, and takes the marks off.
function htmlInSight(mail) {
  const seen = mail.cloneNode(true);
  seen.querySelectorAll(`[${UNSEEN}]`).forEach(mark => mark.remove());
  mail.querySelectorAll(`[${UNSEEN}]`).forEach(mark => mark.replaceWith(...mark.childNodes));
  return seen.outerHTML;
}

// A copy of the text that stands on its own, without the editor's marks.
function forSending(marksUnseen) {
  const mail = workshop.createElement('div');
  const { fontFamily, fontSize } = getComputedStyle(body);
  Object.assign(mail.style, { fontFamily, fontSize, lineHeight: LINE_HEIGHT, overflowWrap: 'break-word' });
  mail.append(...workshop.importNode(body, true).childNodes);
  if (marksUnseen)
    markUnseen(mail);
  makeLetterHonest(mail);
  mail.querySelectorAll(`script, meta, title, link, base, iframe, object, embed, .${AWAITED}`).forEach(element => element.remove());
  if (qzt_cloudfile.records.length) {
    const quote = mail.querySelector(`.${FOLD}, blockquote[type=cite]`);
    mail.insertBefore(qzt_cloudfile.block(), [...mail.children].find(child => child.contains(quote)) ?? null);
  }
  tellDirections(mail);
  // Words that were copied from a quote are what this mail is about. A recipient's program would fold them away.
  for (const quote of mail.querySelectorAll(`[${PASTED_QUOTE}]`))
    [PASTED_QUOTE, 'type'].forEach(name => quote.removeAttribute(name));
  for (const element of mail.querySelectorAll(`.${FOLD}, .${SIGNATURE}, .${STRANGERS_MAIL}`)) {
    element.classList.remove(FOLD, SIGNATURE, STRANGERS_MAIL);
    if (!element.className)
      element.removeAttribute('class');
  }
  return mail;
}

let loadedHtml = '';

// Puts a quoted text into its place. What is typed meanwhile, its steps and the caret stay as they are.
function qzt_editor_take_text(mailId, html) {
  const mark = body.querySelector(`.${AWAITED}[data-mail="${mailId}"]`);
  if (!mark)
    return;
  const untouched = bodyHtml() === loadedHtml, awaited = mark.outerHTML;
  mark.innerHTML = html;
  flattenGrids(mark);
  settleQuotes(mark);
  Steps.arrived = { mark: awaited, text: mark.innerHTML };
  mark.replaceWith(...mark.childNodes);
  Fit.watch();
  if (untouched)
    loadedHtml = bodyHtml();
  else
    Backup.schedule();
}

// The empty answer tells the program that there is none. To look for what is `inSight` takes time in a long quote.
function qzt_email_editor_get_content(question, inSight = false) {
  if (Paste.coming.size) {
    Promise.allSettled(Paste.coming).then(() => qzt_email_editor_get_content(question, inSight));
    return;
  }
  let answer = '';
  try {
    Backup.sendIfDue(); // or the copy would be older than a draft that is saved now
    const mail = forSending(inSight);
    const exists = storedParts(mail), files = takePictures(mail), html = bodyHtml();
    partNameSigns(mail);
    writeGreetings(mail);
    showAnswers(mail);
    endQuotedSides(mail);
    const seen = inSight ? htmlInSight(mail) : '';
    answer = JSON.stringify({
      body: html, asLoaded: html === loadedHtml, handled: mail.outerHTML, seen, plain: PlainText.of(mail),
      cids: [...files.keys()], files: [...files.values()], exists, ignore: [],
    });
  } finally {
    tell('content', `${question} ${answer}`);
  }
}

