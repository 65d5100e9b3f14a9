// The selection, which must survive the toolbar and its pop-ups.
const Caret = {
  last: null,
  clickedLine: null, // what three clicks have marked

  get range() {
    const selection = getSelection();
    return selection.rangeCount && body.contains(selection.anchorNode) ? selection.getRangeAt(0) : null;
  },
  get element() {
    const range = this.range;
    if (!range)
      return body;
    const first = range.collapsed ? null : range.startContainer.childNodes[range.startOffset];
    return elementOf(first ?? range.startContainer);
  },
  get isOnEmptyLine() {
    const { focusNode: node, focusOffset: offset } = getSelection();
    // Between elements, most mails have line ends that nobody sees.
    const seen = (part, side) => part instanceof Text && /^[ \n]*$/.test(part.data) ? seen(part[side], side) : part;
    const before = node?.data?.[offset - 1] ?? seen(node?.childNodes[offset - 1], 'previousSibling');
    const after = node?.data?.[offset] ?? seen(node?.childNodes[offset], 'nextSibling');
    const isLineBefore = !before || before === '\n' || before.matches?.(`${Bulk.blocks}, hr, ol, ul`);
    return Boolean(isLineBefore) && (after === '\n' || after?.nodeName === 'BR');
  },
  select(range) {
    getSelection().removeAllRanges();
    getSelection().addRange(range);
  },
  selectNode(node) {
    const range = document.createRange();
    range.selectNode(node);
    this.select(range);
  },
  toStart() {
    let first = body;
    while (first.firstElementChild?.matches(`div:not(.${FOLD}), p`) && !textBefore(first.firstElementChild))
      first = first.firstElementChild;
    getSelection().collapse(first, 0);
  },
  // Where the person stopped writing above the signature and what is quoted: behind the last word, or in the last of the
  // empty lines below it.
  toEndOfWords() {
    const rest = body.querySelector(`.${FOLD}`) ?? body.querySelector(`.${SIGNATURE}, ${QUOTE}`);
    const nodes = document.createNodeIterator(body, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
    let last = null, ends = [], next = null;
    for (let node; (node = nodes.nextNode()) && node !== rest;) {
      const signature = elementOf(node).closest(`.${SIGNATURE}`);
      if ((node.nodeName === 'IMG' || node.data?.trim()) && !signature && !elementOf(node).closest('style'))
        [last, ends, next] = [node, [], null];
      else if (signature)
        next ??= signature;
      else if (node.nodeName === 'BR' && !next)
        ends.push(node);
    }
    if (!last)
      return;
    if ((next ?? rest)?.hasChildNodes())
      ends.pop(); // the line above them was empty from the start
    const end = ends.at(-1), place = end ?? last;
    getSelection().collapse(place.parentNode, [...place.parentNode.childNodes].indexOf(place) + (end ? 0 : 1));
    this.reveal();
  },
  // The engine takes a click beside the first line of an item that has further points below it for one on its marker, and
  // puts the caret before the words.
  toClickedEnd({ target, clientX, clientY }) {
    const item = elementOf(target)?.closest('li'), before = document.createRange(), { range } = this;
    if (!range?.collapsed || !item)
      return;
    before.setStart(item, 0);
    before.setEnd(range.startContainer, range.startOffset);
    if (before.toString().trim() || getComputedStyle(item).listStylePosition === 'inside') // where the words would move
      return;
    const unmarked = item.animate({ listStyleType: 'none' }, { fill: 'forwards' });
    const place = document.caretRangeFromPoint(clientX, clientY);
    unmarked.cancel();
    if (item.contains(place?.startContainer))
      getSelection().collapse(place.startContainer, place.startOffset);
  },
  // Where a selection was drawn to.
  toFocus() {
    const { focusNode, focusOffset, isCollapsed } = getSelection();
    if (!isCollapsed) // else what is picked for the next letters would be forgotten
      getSelection().collapse(focusNode, focusOffset);
  },
  toNextCell(step) {
    const cell = this.element.closest('td, th'), table = cell.closest('table');
    const cells = [...table.querySelectorAll('td, th')].filter(other => other.closest('table') === table);
    const next = cells[cells.indexOf(cell) + step];
    if (next)
      getSelection().selectAllChildren(next);
  },
  // Three clicks also mark the end of the line, so that a deletion leaves no empty one. What is typed over the words would
  // stand before those of the next line. Answers whether there was such an end.
  keepLineEnd() {
    const { range } = this;
    if (!range || range.collapsed || this.held(range) !== this.clickedLine)
      return false;
    this.select(range); // marked from below, it would take in the end of the line above
    getSelection().modify('extend', 'backward', 'character');
    const isKept = this.held(this.range) === this.clickedLine;
    if (!isKept)
      this.select(range);
    return isKept;
  },
  // Words and pictures.
  held: range => range.toString().trim() +
    [...body.querySelectorAll('img')].filter(picture => range.intersectsNode(picture)).length,
  restore() {
    if (!this.range)
      this.last ? this.select(this.last) : this.toStart();
  },
  // Three clicks on a cell, or a mouse that slips over its border, also mark the edge of the next one, and the next key
  // would write there.
  keepToCell() {
    const { range } = this;
    if (!range || range.collapsed)
      return;
    for (const node of [range.startContainer, range.endContainer]) {
      const cell = elementOf(node).closest('td, th');
      if (!cell || cell.contains(range.commonAncestorContainer))
        continue;
      const part = document.createRange();
      part.selectNodeContents(cell);
      if (node === range.startContainer)
        part.setStart(node, range.startOffset);
      else
        part.setEnd(node, range.endOffset);
      if (part.toString().trim() && this.held(part) === this.held(range))
        return this.select(part);
    }
  },
  // From within a table to the end of the mail, the edge behind the table is marked. The engine would delete the words, but go on
  // marking the cells: nothing could be written there, and sometimes no undoing brings the words back.
  keepOffEdge() {
    const marked = this.range?.cloneRange(), last = marked?.endContainer.childNodes[marked.endOffset - 1];
    if (!last?.contains(marked.startContainer) || !elementOf(marked.startContainer).closest('td, th'))
      return;
    const isSeen = node => node.matches?.('br, img') || /[^ \t\r\n]/.test(node.data ?? '');
    const parts = document.createTreeWalker(last, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT,
                                            node => isSeen(node) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP);
    const end = parts.lastChild();
    end?.data ? marked.setEnd(end, end.length) : marked.setEndAfter(end ?? last);
    if (!marked.collapsed)
      this.select(marked);
  },
  // Puts it back to where the person was writing, unless that has gone.
  goBackTo({ startContainer: node, startOffset }) {
    if (node !== body && body.contains(node) && startOffset <= (node.data ?? node.childNodes).length)
      getSelection().collapse(node, startOffset);
  },
  // The way to it through the text's elements, such as "0/2/17".
  place() {
    let { startContainer: node, startOffset } = this.range ?? this.last ?? document.createRange();
    const way = [startOffset];
    for (; node !== body && node.parentNode; node = node.parentNode)
      way.unshift([...node.parentNode.childNodes].indexOf(node));
    return node === body ? way.join('/') : '';
  },
  toPlace(place) {
    const way = place.split('/').map(Number), offset = way.pop();
    const node = way.reduce((parent, index) => parent?.childNodes[index], body);
    if (place && offset <= (node?.data ?? node?.childNodes)?.length)
      getSelection().collapse(node, offset);
  },
  // What is typed next becomes a step of its own.
  endTyping() {
    if (this.range)
      this.select(this.range.cloneRange());
  },
  reveal() {
    const box = this.range?.getBoundingClientRect();
    const { top, bottom } = box?.height ? box : this.element.getBoundingClientRect();
    if (bottom > innerHeight && top > 0)
      scrollBy(0, Math.min(top, bottom - innerHeight + 8));
  },
};

function textBefore(node) {
  while ((node = node.previousSibling))
    if (node.textContent.trim())
      return true;
  return false;
}

const NO_GROUND = 'rgb(255, 255, 255)'; // where it was written, pale words of a dark look would stand on white

// The style at the caret, as the toolbar shows it.
const Style = {
  reported: '',

  read() {
    const ground = document.queryCommandValue('backColor');
    const computed = getComputedStyle(Caret.element);
    return {
      FontName: (document.queryCommandValue('fontName') || computed.fontFamily).split(',')[0].replaceAll('"', '').trim(),
      FontSize: Math.round(parseFloat(FontSize.pending?.size ?? computed.fontSize)),
      ForeColor: document.queryCommandValue('foreColor') || computed.color,
      BackColor: ground.startsWith('rgb(') ? ground : NO_GROUND,
      Bold: document.queryCommandState('bold'),
      Italic: document.queryCommandState('italic'),
      Underline: document.queryCommandState('underline'),
      Strikethrough: document.queryCommandState('strikeThrough'),
    };
  },
  report(always = false) {
    const text = JSON.stringify(this.read());
    if (always || text !== this.reported)
      tell('style', this.reported = text);
  },
  apply(wanted) {
    const commands = { Bold: 'bold', Italic: 'italic', Underline: 'underline', Strikethrough: 'strikeThrough',
                       FontName: 'fontName', ForeColor: 'foreColor', BackColor: 'hiliteColor' };
    for (const [name, command] of Object.entries(commands))
      if (name in wanted && this.read()[name] !== wanted[name])
        run(command, name === 'BackColor' && wanted[name] === NO_GROUND ? 'initial' : wanted[name]);
    if ('FontSize' in wanted && this.read().FontSize !== wanted.FontSize)
      FontSize.set(wanted.FontSize + 'px');
  },
  // The engine forgets what is picked for the next letters when something else changes before them.
  keepPicked(work) {
    if (!Caret.range.collapsed)
      return work();
    const wanted = this.read();
    Caret.endTyping();
    FontSize.pending = null;
    const found = this.read();
    work();
    this.apply(Object.fromEntries(Object.entries(wanted).filter(([name, value]) => value !== found[name])));
  },
};

