// The browser knows seven sizes and no pixels: it sets the seventh, and the elements that got it are restyled.
const FontSize = {
  pending: null, // for the text that is typed next, at this place
  sevens: () => [...body.querySelectorAll('font[size="7"]')],

  set(size) {
    const older = new Set(this.sevens());
    const { collapsed, startContainer, startOffset } = Caret.range; // the command changes the range
    this.pending = null; // it would take what is selected for typed
    run('fontSize', '7');
    if (collapsed) {
      this.pending = { size, older, node: startContainer, offset: startOffset };
      return;
    }
    for (const font of this.sevens().filter(font => !older.has(font))) {
      Steps.setAttribute(font, 'size', null);
      Steps.setStyle(font, 'font-size', size);
    }
  },
  // Undoing the typing takes these elements away, so there is nothing to write down.
  onTyped() {
    const { size, older } = this.pending;
    const typed = this.sevens().filter(font => !older.has(font));
    for (const font of typed) {
      font.removeAttribute('size');
      font.style.fontSize = size;
    }
    // The engine takes it along into a new line or list.
    const goesOn = !typed.some(font => font.textContent) && document.queryCommandValue('fontSize') === '7';
    const { startContainer: node, startOffset: offset } = Caret.range ?? {};
    this.pending = goesOn ? { size, older, node, offset } : null;
  },
  onCaretMoved(range) {
    if (this.pending && (range.startContainer !== this.pending.node || range.startOffset !== this.pending.offset))
      this.pending = null;
  },
};

// Takes the style at the caret, and gives it to the text that is selected next.
const Brush = {
  style: null,
  sheet: addSheet(''),

  hold(style) {
    this.style = style;
    this.sheet.replaceSync(style ? 'body { cursor: cell; }' : '');
  },
  paint() {
    const wanted = this.style;
    this.hold(null);
    Steps.make(() => {
      removeFormat();
      Style.apply(wanted);
    });
  },
};

function selectedBlocks() {
  const blockOf = node => {
    let element = elementOf(node);
    while (element !== body && getComputedStyle(element).display.startsWith('inline'))
      element = element.parentElement;
    return element;
  };
  const range = Caret.range;
  const blocks = new Set([blockOf(Caret.element)]);
  const texts = document.createTreeWalker(range.commonAncestorContainer, NodeFilter.SHOW_TEXT);
  while (!range.collapsed && texts.nextNode())
    if (texts.currentNode.data.trim() && range.intersectsNode(texts.currentNode))
      blocks.add(blockOf(texts.currentNode));
  return blocks;
}

// The engine's command heeds only what is selected.
function typeOnPlainly() {
  for (const command of ['bold', 'italic', 'underline', 'strikeThrough'])
    if (document.queryCommandState(command))
      run(command);
  const { color, fontFamily, fontSize } = getComputedStyle(body);
  run('foreColor', color);
  run('hiliteColor', 'initial');
  run('fontName', fontFamily);
  if (FontSize.pending || getComputedStyle(Caret.element).fontSize !== fontSize)
    FontSize.set(fontSize);
}

// The engine's command leaves some sizes and grounds, and takes the alignment, which belongs to the paragraph.
function removeFormat() {
  if (Caret.range.collapsed)
    return typeOnPlainly();
  const aligned = [...selectedBlocks()].filter(block => block !== body)
    .map(block => [block, block.style.textAlign, block.getAttribute('align')]);
  run('removeFormat');
  const { collapsed, commonAncestorContainer } = Caret.range;
  if (!collapsed)
    for (const element of elementOf(commonAncestorContainer).querySelectorAll('[style], font'))
      if (getSelection().containsNode(element, true) && !isQuoted(element) && !element.matches('img'))
        for (const property of ['font-size', 'font-family', 'color', 'background-color', 'font-weight', 'font-style', 'text-decoration'])
          if (element.style.getPropertyValue(property))
            Steps.setStyle(element, property, '');
  for (const [block, textAlign, align] of aligned) {
    if (block.style.textAlign !== textAlign)
      Steps.setStyle(block, 'text-align', textAlign);
    if (block.getAttribute('align') !== align)
      Steps.setAttribute(block, 'align', align);
  }
}

function formatLine(work) {
  Caret.restore();
  Style.keepPicked(() => Steps.make(work));
  Style.report(true);
}

// The heights are shares of the text's size, so that the lines stay apart when it is enlarged.
function qzt_editor_modifyLineheight(pixels) {
  formatLine(() => {
    if (selectedBlocks().has(body))
      run('formatBlock', 'div');
    const heights = [...selectedBlocks()].filter(block => block !== body).map(block => {
      const { lineHeight, fontSize } = getComputedStyle(block);
      const size = parseFloat(fontSize);
      return [block, Math.max(1, ((parseFloat(lineHeight) || size * 1.2) + pixels) / size)];
    });
    for (const [block, height] of heights)
      Steps.setStyle(block, 'line-height', height.toFixed(2));
  });
}

// The engine puts the caret before the line's words, but keeps a selection. Undoing and redoing bring that back, and the
// next key would replace the words.
function makeList(command) {
  formatLine(() => {
    const selection = getSelection();
    if (!selection.isCollapsed || !selection.anchorOffset)
      return run(command);
    const toEnd = () => Caret.range && selection.collapseToEnd();
    selection.modify('extend', 'backward', 'paragraphboundary');
    Steps.change(() => {}, toEnd);
    run(command);
    Steps.change(toEnd, () => {});
  });
}

// Of an indented or quoted text whose lines have no elements of their own, the engine would put the line above all others.
function outdentLine() {
  const isQuote = Caret.element.closest('blockquote, li, td, th')?.localName === 'blockquote';
  const text = Caret.element.closest(Bulk.blocks);
  if (isQuote && text.localName !== 'blockquote' && text.querySelector('br'))
    run('formatBlock', 'div');
  run('outdent');
}

function qzt_style_brush() {
  Caret.restore();
  if (Brush.style && !Caret.range.collapsed)
    Brush.paint();
  else
    Brush.hold(Brush.style ? null : Style.read());
}

function qzt_editor_change_font_style(letter) {
  runStep({ b: 'bold', i: 'italic', u: 'underline', s: 'strikeThrough' }[letter]);
}
function qzt_editor_change_font_name(name) { runStep('fontName', name); }
function qzt_editor_change_font_size(size) { Steps.make(() => FontSize.set(size)); }
function qzt_editor_change_text_color(color) { runStep('foreColor', color); }
function qzt_editor_change_text_bgcolor(color) { runStep('hiliteColor', color === '#ffffff' ? 'initial' : color); }
function qzt_editor_change_justify(where) { formatLine(() => run('justify' + where)); }
function qzt_editor_make_order_list() { makeList('insertOrderedList'); }
function qzt_editor_make_unorder_list() { makeList('insertUnorderedList'); }
function qzt_editor_make_indent() { formatLine(indentItems); }
function qzt_editor_make_outdent() { formatLine(outdentLine); }
function qzt_editor_removeFormat() { Steps.make(removeFormat); }

// The engine forgets the text that it was to check before its dictionary was there.
function checkAgain() {
  if (!body.spellcheck)
    return;
  body.spellcheck = false;
  body.spellcheck = true;
}

function qzt_editor_spellcheck() {
  body.spellcheck = !body.spellcheck;
  if (!body.spellcheck)
    return;
  callNative.checkSpelling();
  for (const delay of [300, 1000, 3000])
    setTimeout(checkAgain, delay);
}

const linkAtCaret = () => Caret.element.closest('a[href]');

function qzt_link_edit() {
  Caret.restore();
  tell('link', linkAtCaret()?.getAttribute('href') ?? '');
}

// The empty address takes the link away.
function qzt_link_createForSelection(typed) {
  const address = !typed || Clean.isLink(typed) ? typed : (/^[^/]+@/.test(typed) ? 'mailto:' : 'http://') + typed;
  Steps.make(() => {
    const link = linkAtCaret();
    if (!address) {
      if (link)
        Caret.selectNode(link);
      run('unlink');
    } else if (link) {
      Steps.setAttribute(link, 'href', address);
    } else if (Caret.range.collapsed) {
      insertAtCaret(Object.assign(workshop.createElement('a'), { href: address, textContent: typed }).outerHTML);
    } else {
      run('createLink', address);
    }
    const selection = getSelection(), marksLineEnd = selection.toString().endsWith('\n'); // as three clicks do
    selection.collapseToEnd(); // or the next letter would take the place of the words
    if (marksLineEnd)
      selection.modify('move', 'backward', 'character');
  });
}

