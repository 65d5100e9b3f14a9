// Whether it leads from the person's own words, which may stand between the lines of a quote, into one.
function reachesQuote(range) {
  const start = range.startContainer;
  return !range.collapsed && !isQuoted(start) &&
         [...body.querySelectorAll(QUOTE)].some(quote => !quote.contains(start) && range.intersectsNode(quote));
}

function emptyLine() {
  const line = document.createElement('div');
  line.append(document.createElement('br'));
  return line;
}

// The engine may go on within the quote: in what is left of it, or in the frame of one that is deleted whole.
function deleteWithQuote() {
  const around = elementOf(Caret.range.startContainer).closest(QUOTE) ?? body;
  Fold.open(); // the engine would delete all that is out of sight
  Bulk.run('delete');
  let quote = null;
  for (let element = Caret.element; element !== around && element !== body; element = element.parentElement)
    if (element.matches(QUOTE))
      quote = element;
  if (!quote)
    return;
  const line = emptyLine();
  if (quote.textContent.trim() || quote.querySelector('img'))
    Bulk.putBefore(quote, [line]);
  else
    Steps.replace(quote, line);
  getSelection().collapse(line, 0);
}

// Whether it leads from the first words of a table to its last, or beyond. In an empty one, a mouse that slips marks cells.
function takesTable(range) {
  const place = elementOf(range.startContainer), table = !range.collapsed && place.closest('table');
  if (!table || place.closest('tr')?.contains(range.endContainer))
    return false;
  const all = document.createRange();
  all.selectNodeContents(table);
  const held = Caret.held(all), part = all.cloneRange();
  part.setStart(range.startContainer, range.startOffset);
  if (table.contains(range.endContainer))
    part.setEnd(range.endContainer, range.endOffset);
  return held !== '0' && Caret.held(part) === held;
}

// What takes the place of a link would become blue and underlined, and that of a quote a part of it. Of a table, the engine
// would keep the first row, and put that and the line below it there.
function dropSelectedFrame() {
  const range = Caret.range;
  if (reachesQuote(range))
    deleteWithQuote();
  else if (Bulk.isLong(range))
    Bulk.deleteFromQuote();
  else if (!range.collapsed && (range.cloneContents().querySelector('a') || Caret.element.closest('a') || takesTable(range)))
    Bulk.run('delete');
}

function isLast(element, root, others) {
  const rest = document.createRange();
  rest.selectNodeContents(root);
  rest.setStartAfter(element);
  return !rest.toString().trim() && !rest.cloneContents().querySelector(others);
}

// The engine would leave the caret in its last cell. A web page may also have its own boxes stand side by side, but one with
// words alone, such as a title and its sign, is a line.
function endsInTable(blocks) {
  const isRow = box => box.localName === 'table' ||
    (!box.style.flexDirection.startsWith('column') && [...box.children].some(part => part.matches(Bulk.blocks)));
  const table = [...blocks.querySelectorAll('table, [style*="display: flex"], [style*="display: grid"]')].findLast(isRow);
  return Boolean(table) && isLast(table, blocks, 'img');
}

function noteAnswer() {
  const link = Caret.element.closest('a[href]');
  if (link?.closest('blockquote[type=cite]'))
    link.setAttribute(ANSWERED, '');
  for (let quote = Caret.element.closest('blockquote'); isQuoted(quote); quote = quote.parentElement.closest('blockquote'))
    quote.setAttribute(ANSWERED, '');
}

// The engine drops a blank that begins the next text, as behind a bold word, in a cell the one before, and in a quote, which
// it parts, both, but no fixed one.
function keepBlanks() {
  const place = Caret.element, isParted = !place.closest('li, td, th') && place.closest('blockquote[type=cite]');
  if (isParted && !Caret.range.collapsed && !hasWholeLines())
    Bulk.run('delete');
  const selection = getSelection(), caret = Caret.range.cloneRange();
  if (!caret.collapsed)
    return;
  const { startContainer, startOffset } = caret;
  if (startContainer.data?.[startOffset - 1] === ' ' && (isParted || place.closest('td, th')))
    fixBlank(startContainer, startOffset - 1);
  selection.modify('extend', 'forward', 'character');
  const { endContainer: text, endOffset } = selection.getRangeAt(0), isBlank = selection.toString() === ' ';
  Caret.select(caret);
  if (isBlank && (isParted || endOffset === 1) && text.data && text.data[endOffset - 1] !== '\u00a0')
    fixBlank(text, endOffset - 1);
}

// Whether nothing stands beside what is selected.
function hasWholeLines() {
  const selection = getSelection(), range = Caret.range.cloneRange();
  const isLineEnd = (side, direction) => {
    Caret.select(range);
    selection[side]();
    selection.modify('extend', direction, 'character');
    return !/[^\n]/.test(selection.toString());
  };
  const isWhole = isLineEnd('collapseToStart', 'backward') && isLineEnd('collapseToEnd', 'forward');
  Caret.select(range);
  return isWhole;
}

function fixBlank(text, at) {
  const put = blank => () => {
    text.insertData(at, blank); // first, or the caret behind it would move
    text.deleteData(at + 1, 1);
  };
  Steps.change(put('\u00a0'), put(text.data[at]));
}

// The engine parts a quote for what comes into it. In a list or table it can't, and would put that into the line or cell
// before, and what takes the place of a line below an empty one. So it sees no quote there.
function insertAtCaret(html, replacesTable = false) {
  keepBlanks();
  const place = Caret.element, staysWhole = replacesTable || !Caret.range.collapsed || place.closest('li, td, th');
  const quotes = [...body.querySelectorAll('blockquote[type=cite]')].filter(quote => staysWhole && quote.contains(place));
  const needsLetters = Caret.range.collapsed && place.closest('blockquote:not([type=cite]), dd, li') &&
                       isWithinLine(html) && !hasWholeLines();
  if (needsLetters)
    markLetter();
  const { endContainer, endOffset } = Caret.range, rest = textBehind(endContainer, endOffset);
  quotes.forEach(quote => quote.setAttribute('type', ''));
  run('insertHTML', html);
  quotes.forEach(quote => quote.setAttribute('type', 'cite'));
  putCaretBefore(rest);
  if (needsLetters)
    dropLetter();
}

function isWithinLine(html) {
  const content = workshop.createElement('div');
  content.innerHTML = html;
  return content.querySelectorAll(Bulk.blocks).length < 2 && !content.querySelector('br, hr, li, table');
}

const LETTER = '\ue0f0'; // which hardly any text has

// The engine tears an indented line, or an item whose words are a paragraph, for what comes into it, but not for what takes the
// place of a letter before another.
function markLetter() {
  Bulk.run('insertText', LETTER + LETTER);
  const selection = getSelection();
  selection.modify('move', 'backward', 'character');
  selection.modify('extend', 'backward', 'character');
}

// A line end may have come before it. Nothing else may go, as icons in a quoted mail can be the same letter.
function dropLetter() {
  const isNext = () => textBehind(Caret.range.endContainer, Caret.range.endOffset).trimStart().startsWith(LETTER);
  for (let tries = 3; tries && isNext(); --tries)
    Bulk.run('forwardDelete');
}

function textBehind(node, offset) {
  const rest = document.createRange();
  rest.selectNodeContents(body);
  rest.setStart(node, offset);
  return rest.toString();
}

// The engine joins pieces of what it has put into a line, and mistakes where that ends then: the next words would come into its
// midst, or take the place of the rest of the line, which is marked. It also takes away blanks of a mail's source that nobody
// sees, so only the letters count.
function putCaretBefore(rest) {
  const { startContainer, startOffset, collapsed } = Caret.range, countOf = text => text.replace(/\s/g, '').length;
  let left = countOf(rest), blanks = /^\s/.test(rest) ? 1 : 0;
  if (collapsed && countOf(textBehind(startContainer, startOffset)) <= left)
    return;
  const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  while (texts.lastChild());
  for (let text = texts.currentNode; text?.data !== undefined; text = texts.previousNode()) {
    let end = text.length;
    for (; end && left; --end)
      left -= text.data[end - 1].trim() ? 1 : 0;
    for (; end && !left && blanks && !text.data[end - 1].trim(); --end)
      --blanks;
    const words = text.data.slice(0, end).trimEnd();
    if (text.data.slice(words.length, end).includes('\n'))
      end = words.length;
    if (end)
      return Steps.change(() => Caret.goBackTo({ startContainer: text, startOffset: end }), () => {});
  }
}

// Online editors copy whole paragraphs within a "b" or the like. The engine moves them out of an empty "p", which may hold
// none, and leaves the caret between them.
function makeRoomForWrapped(blocks) {
  if (!blocks.querySelector(':is(a, b, em, font, i, span, strong, u) > :is(div, h1, h2, h3, h4, h5, h6, ol, p, ul)'))
    return;
  if (Caret.range.toString())
    Bulk.run('delete');
  const line = Caret.element.closest('p');
  if (!line || line.textContent || line.querySelector('img'))
    return;
  const room = emptyLine();
  Steps.replace(line, room);
  getSelection().collapse(room, 0);
}

function insert(html, onItsOwnLine = false) {
  const blocks = workshop.createElement('div');
  blocks.innerHTML = html;
  Steps.make(() => {
    const replacesTable = takesTable(Caret.range);
    dropSelectedFrame();
    makeRoomForWrapped(blocks);
    if (html.length > Bulk.longest || blocks.querySelectorAll(Bulk.blocks).length > Bulk.most)
      Bulk.insert([...document.importNode(blocks, true).childNodes]);
    else
      insertAtCaret(endsInTable(blocks) ? html + '<div><br></div>' : html, replacesTable);
    noteAnswer();
    if (onItsOwnLine)
      run('insertParagraph');
    Caret.reveal();
  });
}

// What stands in the caret's item below its paragraph. Chats and wikis copy points with several, or with further points. Empty
// lines stay behind: in an item that holds one, the Return key would never end the list.
function restOfItem() {
  const { startContainer, endContainer } = Caret.range, rest = [];
  const [item, last] = [startContainer, endContainer].map(node => elementOf(node).closest('li, td, th'));
  let part = elementOf(endContainer).closest(Bulk.blocks);
  for (; item?.localName === 'li' && item === last && part !== item; part = part.parentElement)
    for (let next = part.nextSibling; next; next = next.nextSibling)
      rest.push(next);
  return rest.some(node => node.textContent.trim() || node.nodeName === 'IMG' || node.querySelector?.('img')) ? rest : [];
}

// Where the paragraph is parted, the engine would leave that rest above the words behind the caret.
function keepOrder(work) {
  const rest = restOfItem(), places = rest.map(node => node.parentNode);
  const item = Caret.element.closest('li'), list = item?.parentElement, following = item?.nextElementSibling;
  work();
  const last = following ? following.previousElementSibling : list?.lastElementChild;
  if (rest.length && last?.localName === 'li' && last !== item && rest.every(node => item.contains(node)))
    Steps.change(() => last.append(...rest), () => rest.forEach((node, i) => places[i].append(node)));
}

// The engine's commands take time with the square of the text. What is larger comes into it directly, between the halves
// of the line at the caret.
const Bulk = {
  longest: 20000,
  most: 60,
  mostDeleted: 1000,
  mostMoved: 3000,
  blocks: 'address, blockquote, br, dd, div, dt, h1, h2, h3, h4, h5, h6, li, p, pre, table, tr',

  insert(nodes) {
    Caret.endTyping();
    const after = this.split(), before = after.previousSibling;
    const item = after.localName === 'li' ? after.cloneNode(false) : null;
    item?.append(...nodes);
    this.putBefore(after, item ? [item] : [...nodes]);
    if (!before.textContent.trim() && !before.querySelector?.('img'))
      Steps.replace(before);
    this.toStartOf(after);
  },
  toStartOf(half) {
    const isEmptyLine = half.nodeName === 'BR';
    getSelection().collapse(isEmptyLine ? half.parentNode : half, isEmptyLine ? [...half.parentNode.childNodes].indexOf(half) : 0);
  },

  // In the style at the caret.
  insertLines(lines) {
    if (!Caret.range.collapsed)
      this.run('delete');
    if (lines[0])
      this.type(lines[0]);
    const after = this.split(), around = [];
    for (let element = Caret.element; after.contains(element); element = element.parentElement)
      around.push(element);
    const isBare = !around.length; // in a cell, whose lines have no element of their own
    if (isBare)
      around.push(workshop.createElement('div'));
    this.putBefore(after, lines.slice(1, -1).map(line => around.reduce((content, element) => {
      const copy = element.cloneNode(false);
      copy.append(content);
      return copy;
    }, this.line(line))));
    if (isBare)
      this.toStartOf(after);
    if (lines.at(-1))
      this.type(lines.at(-1));
  },
  // The engine shows one blank for several, and a tab only if that comes alone. It tells of each line, but takes all of them
  // back at once.
  type(text) {
    for (const piece of text.replace(/ (?= )/g, '\u00a0').split(/(\t)/)) {
      const before = Steps.open.length;
      this.run('insertText', piece);
      Steps.open.splice(before + 1);
    }
  },

  line(text) {
    if (text && !/\t|^ |  | $/.test(text))
      return document.createTextNode(text);
    const content = document.createDocumentFragment();
    for (const piece of text.split(/(\t+)/).filter(Boolean)) {
      const isTab = piece.startsWith('\t');
      const place = isTab ? content.appendChild(document.createElement('span')) : content;
      if (isTab)
        place.style.whiteSpace = 'pre';
      place.append(isTab ? piece : piece.replace(/^ |(?<= ) | $/g, '\u00a0'));
    }
    if (!text)
      content.append(document.createElement('br'));
    return content;
  },

  // Answers the second half, which the caret is in.
  split() {
    if (!Caret.range.collapsed)
      this.run('delete');
    keepOrder(() => this.run('insertParagraph'));
    const { startContainer, startOffset } = Caret.range;
    let half = startContainer.childNodes[startOffset] ?? startContainer; // a cell, or the text itself, is no line
    while (!half.previousSibling && half.parentElement !== body)
      half = half.parentElement;
    return half;
  },
  putBefore(next, nodes) {
    const insertAll = () => {
      const all = document.createDocumentFragment();
      nodes.forEach(node => all.appendChild(node));
      next.before(all);
    };
    Steps.change(insertAll, () => nodes.forEach(node => node.remove()));
  },
  // Whether it is more of a quote than the engine deletes in time.
  isLong(range) {
    return !range.collapsed && Boolean(elementOf(range.commonAncestorContainer).closest(QUOTE)) &&
           range.cloneContents().querySelectorAll(this.blocks).length > this.mostDeleted;
  },
  // In a copy, so that there is a way back. The lines at its ends stay apart.
  deleteFromQuote() {
    const { startContainer, startOffset, endContainer, endOffset, commonAncestorContainer } = Caret.range;
    const quote = elementOf(commonAncestorContainer).closest(QUOTE), copy = quote.cloneNode(true);
    const inCopy = node =>
      node === quote ? copy : inCopy(node.parentNode).childNodes[[...node.parentNode.childNodes].indexOf(node)];
    const range = document.createRange();
    range.setStart(inCopy(startContainer), startOffset);
    range.setEnd(inCopy(endContainer), endOffset);
    range.deleteContents();
    const line = elementOf(range.startContainer);
    if (!line.textContent && !line.querySelector('br, img'))
      line.append(document.createElement('br')); // or nobody would see the caret in it
    Caret.endTyping();
    Steps.replace(quote, copy);
    Caret.select(range);
  },
  // Where the engine parts a text, it moves all pieces behind the caret one by one. Most of many are in one frame meanwhile.
  part(work) {
    const frames = this.listMoved().map(pieces => [document.createElement('div'), pieces]);
    if (!frames.length)
      return work();
    const close = () => frames.forEach(([frame, pieces]) => {
      pieces[0].before(frame);
      pieces.forEach(piece => frame.appendChild(piece));
    });
    const open = () => frames.forEach(([frame, pieces]) => {
      pieces.forEach(piece => frame.before(piece));
      frame.remove();
    });
    Steps.change(close, open);
    work();
    Steps.change(open, close);
  },
  // Whole lines, and none next to the caret, which the engine looks at.
  listMoved() {
    const { endContainer, endOffset } = Caret.range, moved = [], near = 20;
    for (let node = endContainer.childNodes[endOffset] ?? endContainer; node !== body; node = node.parentNode) {
      const pieces = [...node.parentNode.childNodes], from = pieces.indexOf(node) + near;
      const lineEnd = pieces.findIndex((piece, i) => i >= from && piece.matches?.(this.blocks));
      if (lineEnd >= 0 && pieces.length - lineEnd > this.mostMoved)
        moved.push(pieces.slice(lineEnd + 1));
      if (node.parentNode.matches(this.blocks) && !node.parentNode.closest('blockquote[type=cite]'))
        break; // only a quote is parted with what is around the line
    }
    return moved;
  },
  // A step of its own for the engine, which would join what it takes for typing.
  run(command, value) {
    run(command, value);
    Caret.endTyping();
  },
};

// A picture of the person's own stays in its file until the mail is sent.
function showFile(picture, location) {
  const path = location.replace(/^file:\/\//, '');
  picture.setAttribute('src', path.startsWith('/') ? 'file://' + path.split('/').map(encodeURIComponent).join('/') : path);
}

function markOwn(picture) {
  const id = [...crypto.getRandomValues(new Uint8Array(16))].map(byte => byte.toString(16).padStart(2, '0')).join('');
  picture.setAttribute(PICTURE_ID, id);
  return id;
}

function qzt_editor_insert_image({ imageURL }) {
  const picture = workshop.createElement('img');
  showFile(picture, imageURL);
  if (!/^https?:/i.test(imageURL))
    markOwn(picture);
  insert(picture.outerHTML);
}

// The program stores a picture that was copied elsewhere. For a large one that takes a while, so it gets its place first.
function qzt_editor_paste_image(number) {
  const picture = workshop.createElement('img'), id = markOwn(picture);
  Paste.insert(picture.outerHTML, new Map([[id, number]]), 'storePasted');
}

let greetingLine = null; // when one had to be made, above what was written

function qzt_editor_insert_html(html, options) {
  const atTop = options?.position === 'top';
  const { startContainer, startOffset } = Caret.range ?? Caret.last ?? document.createRange();
  if (atTop)
    Caret.toStart();
  const top = getSelection().anchorNode, needsLine = atTop && top.textContent.trim();
  insert(html, needsLine);
  if (atTop)
    greetingLine = needsLine ? Caret.element.previousElementSibling : null;
  if (atTop && (needsLine || !top.contains(startContainer))) // in an empty text, one goes on behind the greeting
    Caret.goBackTo({ startContainer, startOffset });
}

// This part of a mail has come from the server. An answer that is on its way may be older than that.
function qzt_editor_reload_parts(key) {
  for (const picture of body.querySelectorAll('img[src^="cid:" i]'))
    if (!picture.naturalWidth && partOf(picture.getAttribute('src')) === key) {
      const askAgain = () => picture.setAttribute('src', picture.getAttribute('src'));
      picture.complete ? askAgain() : picture.addEventListener('error', askAgain, { once: true });
    }
}

let clickedPicture = null; // with the right button

function withClickedPicture(work) {
  if (clickedPicture?.isConnected)
    Steps.make(() => work(clickedPicture));
}

function qzt_editor_copy_img_at_cursor() { callNative.copyClickedImage(); }

function qzt_editor_del_img_at_cursor() {
  withClickedPicture(picture => {
    Caret.selectNode(picture);
    run('delete');
  });
}

// A photo is wider than the window, which it is shown as wide as. Any part of its own width could look the same.
function qzt_editor_change_image_size(percent) {
  withClickedPicture(picture => {
    const full = percent < 100 ? Math.min(picture.naturalWidth, body.clientWidth) : picture.naturalWidth;
    const width = Math.round(full * percent / 100);
    if (!width)
      return;
    Steps.setAttribute(picture, 'width', width); // which some mail programs heed alone
    Steps.setAttribute(picture, 'height', null);
    Steps.setStyle(picture, 'width', width + 'px');
    Steps.setStyle(picture, 'height', 'auto');
  });
}

// Takes a tag out of the person's own text, and the pictures that stand for it.
function qzt_editor_remove_tpl(tag) {
  const texts = [], { startContainer, startOffset } = Caret.range ?? Caret.last ?? document.createRange();
  for (const walk = document.createTreeWalker(body, NodeFilter.SHOW_TEXT); tag && walk.nextNode();)
    if (walk.currentNode.data.includes(tag) && !isQuoted(walk.currentNode))
      texts.push(walk.currentNode);
  Steps.make(() => {
    for (const picture of [...document.images].filter(picture => picture.getAttribute('data-replace') === tag)) {
      Caret.selectNode(picture);
      run('delete');
      if (Caret.element === greetingLine && !greetingLine.textContent && !greetingLine.querySelector('img'))
        Steps.replace(greetingLine);
    }
    for (const text of texts)
      Steps.replace(text, document.createTextNode(text.data.replaceAll(tag, '')));
  });
  Caret.goBackTo({ startContainer, startOffset });
}
