function begin() {
  Signature.begin();
  Fold.close();
  Caret.toStart();
  if ('begun' in body.dataset) // earlier, it goes on where it had come to
    Caret.toEndOfWords();
  Style.report();
  Fit.watch();
}

// The text of a page before this one, whose process has ended.
function qzt_editor_restore(html) {
  body.innerHTML = html;
  begin();
}
function qzt_editor_restore_caret(place) { Caret.toPlace(place); }

function onKey(event) {
  const key = (event.ctrlKey || event.metaKey) && !event.altKey ? 'Ctrl+' + event.key.toLowerCase() : event.key;
  if (event.isComposing)
    return;
  if (key === 'Ctrl+z' || key === 'Ctrl+y')
    key === 'Ctrl+y' || event.shiftKey ? Steps.redo() : Steps.undo();
  else if (key === 'Ctrl+k' && !event.shiftKey)
    qzt_link_edit();
  else if (key === 'Tab' && Caret.element.closest('li, td, th'))
    Caret.element.closest('li, td, th').localName === 'li' ? formatLine(() => event.shiftKey ? run('outdent') : indentItems())
                                                           : Caret.toNextCell(event.shiftKey ? -1 : 1);
  else if (key === 'Tab' && !event.shiftKey && !('signature' in body.dataset)) // it would lead to Send, and a blank sends half a mail
    Caret.range?.collapsed === false ? runStep('indent') : Steps.make(() => Style.keepPicked(() => Indent.write()));
  else if (key === 'Backspace' && !event.shiftKey && Indent.isBefore(Caret.range))
    Steps.make(() => Indent.takeBack());
  else if (key === 'Delete' && !event.shiftKey && tableBelowEmptyLine())
    joinTable(tableBelowEmptyLine());
  else if (key === 'Enter' && !event.shiftKey && Caret.element.closest('blockquote[type=cite]'))
    Steps.make(() => {
      Caret.keepOffEdge();
      if (Bulk.isLong(Caret.range))
        Bulk.deleteFromQuote();
      Bulk.run('insertNewlineInQuotedContent');
      Fit.watch();
    });
  else if (key === 'Enter' && !event.shiftKey && Caret.range && restOfItem().length)
    formatLine(() => { keepOrder(() => run('insertParagraph')); Caret.reveal(); });
  else if (key === 'Home' && Caret.isOnEmptyLine) // the engine would go to the top of the mail
    event.shiftKey || Caret.toFocus();
  else if (key === 'Ctrl+end' && !event.shiftKey && endsInQuote())
    writeBelowQuote();
  else if (key === 'Escape' && Brush.style)
    Brush.hold(null);
  else if (key === 'Escape' && !event.repeat)
    tell('close');
  else
    return;
  event.preventDefault();
}

// Of an item with several lines, the engine would keep only those from the caret on.
function indentItems() {
  const { startContainer, startOffset, endContainer, endOffset } = Caret.range, place = Caret.element.closest('li, td, th');
  if (place?.localName !== 'li')
    return run('indent');
  const list = place.parentElement, items = [...list.children].filter(item => Caret.range.intersectsNode(item));
  if (!list.contains(endContainer)) {
    getSelection().setBaseAndExtent(place, 0, endContainer, endOffset);
    return run('indent');
  }
  if (!items.some(item => item.matches('li') && item.querySelector('br, div, p')))
    return run('indent');
  const before = items[0].previousElementSibling, after = items.at(-1).nextSibling;
  const inner = before?.localName === list.localName ? before : list.cloneNode(false);
  const select = () => getSelection().setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
  Steps.change(() => {
    if (inner !== before)
      items[0].before(inner);
    inner.append(...items);
    select();
  }, () => {
    items.forEach(item => list.insertBefore(item, after));
    if (inner !== before)
      inner.remove();
    select();
  });
}

// The engine would mark the table instead of deleting the line, and the next key would take the place of that.
function tableBelowEmptyLine() {
  const line = Caret.range?.collapsed && Caret.element.closest('div, p');
  if (!line || line.textContent.trim() || line.querySelector('br ~ br, hr, img, table'))
    return null;
  let next = line.nextSibling;
  while (next instanceof Text && !next.data.trim())
    next = next.nextSibling;
  const table = next?.nodeName === 'DIV' ? next.firstElementChild : next;
  return table?.nodeName === 'TABLE' && !isQuoted(table) && (table === next || !textBefore(table)) ? table : null;
}

function joinTable(table) {
  Steps.make(() => {
    Steps.replace(Caret.element.closest('div, p'));
    getSelection().collapse(table.querySelector('td, th') ?? table, 0);
  });
}

// What the Tab key writes goes as it has come. The engine makes the same blanks of it as of those that are typed.
const Indent = {
  width: 4,
  ends: new WeakMap(), // the offsets behind each, by their text

  write() {
    Caret.endTyping();
    Bulk.run('insertText', '\u00a0'.repeat(this.width));
    const { startContainer, startOffset } = Caret.range;
    this.ends.set(startContainer, (this.ends.get(startContainer) ?? new Set()).add(startOffset));
  },
  isBefore(range) {
    const { startContainer, startOffset, collapsed } = range ?? {};
    return collapsed && this.ends.get(startContainer)?.has(startOffset) &&
      !startContainer.data?.slice(startOffset - this.width, startOffset).trim();
  },
  takeBack() {
    const { startContainer, startOffset } = Caret.range;
    getSelection().setBaseAndExtent(startContainer, startOffset - this.width, startContainer, startOffset);
    Bulk.run('delete');
  },
};

// No tool raises letters: what is written on behind a pasted "m²" or footnote's mark isn't meant to be raised.
function leaveScript() {
  const script = Caret.range?.collapsed && Caret.element.closest('sup, sub');
  if (!script)
    return;
  const rest = Caret.range.cloneRange();
  rest.setEnd(script, script.childNodes.length);
  const command = script.localName === 'sup' ? 'superscript' : 'subscript';
  if (!rest.toString() && document.queryCommandState(command))
    run(command);
}

// Nothing is deleted unseen: a deletion that reaches for the folded quote opens it instead.
function onBeforeInput(event) {
  bringBack(); // what is cut out has been written by now, and undoing has to bring back all
  if (/^(insert|delete)/.test(event.inputType))
    Caret.keepOffEdge();
  if (/^insert(Text|Paragraph|LineBreak)$/.test(event.inputType))
    leaveScript();
  if (event.inputType === 'insertText')
    Caret.keepLineEnd();
  if (event.inputType.startsWith('history')) {
    event.preventDefault();
    event.inputType === 'historyUndo' ? Steps.undo() : Steps.redo();
  } else if (/^(insert|delete)/.test(event.inputType) && Caret.range &&
             (reachesQuote(Caret.range) || (!/Dr(ag|op)$/.test(event.inputType) && takesTable(Caret.range)))) {
    Steps.make(dropSelectedFrame);
    if (event.inputType.startsWith('delete'))
      event.preventDefault();
  } else if (/^(insert|delete)(?!.*Dr(ag|op)$)/.test(event.inputType) && Caret.range && Bulk.isLong(Caret.range)) {
    Steps.make(() => Bulk.deleteFromQuote());
    if (event.inputType.startsWith('delete'))
      event.preventDefault();
  } else if (event.inputType === 'insertParagraph' && Caret.range && Bulk.listMoved().length) {
    formatLine(() => { run('insertParagraph'); Caret.reveal(); });
    event.preventDefault();
  } else if (Fold.element && event.inputType.startsWith('delete') && Caret.range?.collapsed) {
    const selection = getSelection(), caret = Caret.range.cloneRange();
    const neighbour = event.inputType.endsWith('Forward') ? 'nextElementSibling' : 'previousElementSibling';
    let line = Caret.element;
    while (line !== body && !line[neighbour])
      line = line.parentElement;
    if (!mayTouch(line, neighbour))
      return;
    selection.modify('extend', neighbour === 'nextElementSibling' ? 'forward' : 'backward', 'character');
    const reached = !line.contains(selection.focusNode);
    Caret.select(caret);
    if (reached) {
      Fold.open();
      event.preventDefault();
    }
  }
}

// Whether only empty elements, such as a missing signature, lie between the line and the fold.
function mayTouch(line, neighbour) {
  let next = line[neighbour];
  while (next && !next.hasChildNodes())
    next = next[neighbour];
  return Boolean(next?.contains(Fold.element));
}

// People click on the free space to write. The engine would put the caret into the folded quote, or behind the signature.
function isBelowAll(event) {
  const last = Fold.element ?? Signature.own();
  return last && last === body.lastElementChild && isOnFreeSpace(event);
}

const isOnFreeSpace = ({ target, clientY }) =>
  target === body && clientY > body.lastElementChild?.getBoundingClientRect().bottom;

function endsInQuote() {
  const quote = [...body.querySelectorAll('blockquote[type=cite], .zorvan-mail')]
    .findLast(element => !isQuoted(element.parentElement));
  return Boolean(quote) && isLast(quote, body, 'img, br');
}

// Some answer below what they quote. The engine would put the caret into its last line, and the recipient's program would
// fold the answer away with the quote.
function writeBelowQuote() {
  const untouched = bodyHtml() === loadedHtml, line = emptyLine();
  Fold.open();
  Steps.make(() => {
    Steps.change(() => body.append(line), () => line.remove());
    getSelection().collapse(line, 0);
    Caret.reveal();
  });
  if (untouched)
    loadedHtml = bodyHtml();
}

function onDrop(event) {
  if (dragsOwnText) // its "dragend" gets lost when the move takes away where it began
    return void (dragsOwnText = false);
  event.preventDefault();
  const place = document.caretRangeFromPoint(event.clientX, event.clientY);
  if (place)
    Caret.select(place);
  Paste.take(event.dataTransfer);
}

let dragsOwnText = false;

// The mouse may slip in a click on marked words, and the program ends that drag at once. The next key would replace them.
const Slip = {
  longest: 1000, // milliseconds
  start: null,

  onDragEnd({ dataTransfer, timeStamp }) {
    const { clientX, clientY, target, timeStamp: began } = this.start ?? {};
    if (!(target instanceof Text) || dataTransfer.dropEffect !== 'none' || timeStamp - began > this.longest)
      return;
    const place = document.caretRangeFromPoint(clientX, clientY);
    if (place)
      Caret.select(place);
  },
};

<!--#include common/marked.js-->

// A stranger's mail may hide digits within a number.
function takeAsSeen() {
  Clean.rememberPictures();
  Clean.rememberLinks();
  Fit.atFullSize(() => holdBackUnseen(body, getSelection(), mayPullOut(body.innerHTML), isQuoted));
}

const listeners = {
  keydown: onKey,
  beforeinput: onBeforeInput,
  compositionstart() {
    leaveScript();
    Caret.keepLineEnd();
  },
  input({ inputType }) {
    if (inputType.startsWith('insert'))
      noteAnswer();
    Steps.noted(Steps.command);
    if (FontSize.pending)
      FontSize.onTyped();
  },
  selectionchange() {
    const range = Caret.range;
    if (!range)
      return;
    Caret.last = range.cloneRange();
    Fold.openFor(range);
    FontSize.onCaretMoved(range);
    Style.report();
  },
  keyup: event => event.ctrlKey && Style.report(), // Ctrl+B moves nothing
  mousedown(event) {
    if (Fold.element?.contains(event.target)) {
      event.preventDefault();
      Fold.open();
    } else if (!event.shiftKey && isBelowAll(event)) { // with Shift, it selects
      event.preventDefault();
      body.focus();
      Caret.restore();
      getSelection().collapseToEnd();
    } else if (!event.shiftKey && isOnFreeSpace(event) && endsInQuote()) {
      event.preventDefault();
      body.focus();
      writeBelowQuote();
    }
  },
  mouseup(event) {
    const { detail } = event;
    if (detail === 1)
      Caret.toClickedEnd(event);
    // Behind a line or on an empty one, two clicks mark its end, which nobody sees. The next key would join the lines.
    if (detail === 2 && /^\n+$/.test(getSelection().toString()))
      getSelection().collapseToStart();
    Caret.keepToCell();
    Caret.clickedLine = detail > 2 && Caret.range ? Caret.held(Caret.range) : null;
    if (Brush.style && Caret.range?.collapsed === false)
      Brush.paint();
  },
  click({ target }) {
    if (!(target instanceof HTMLImageElement))
      return;
    Caret.selectNode(target);
    if (target.matches(`.${TEMPLATE_PICTURE}:not([data-replace])`))
      tell('replaceTplImage');
  },
  contextmenu({ target }) { clickedPicture = target instanceof HTMLImageElement ? target : null; },
  copy: takeAsSeen,
  cut: takeAsSeen,
  paste(event) {
    event.preventDefault(); // first, as the engine would let everything in if the rest failed
    Paste.take(event.clipboardData);
  },
  dragstart(event) {
    dragsOwnText = true;
    Slip.start = event;
  },
  dragend(event) {
    dragsOwnText = false;
    Slip.onDragEnd(event);
  },
  drop: onDrop,
};
for (const [name, listener] of Object.entries(listeners))
  document.addEventListener(name, listener);
onMarked(document, window, selection => Fit.atFullSize(() => markSeen(body, selection, mayPullOut(body.innerHTML), isQuoted)));

// The Tab key takes the caret with it when it leaves the page.
window.addEventListener('focus', () => {
  const last = Caret.last?.cloneRange(), lost = !Caret.range;
  body.focus({ preventScroll: true });
  if (lost && last)
    Caret.select(last);
  Clean.askForPictures();
});

body.contentEditable = 'true';
body.spellcheck = false;
body.focus();
Clean.askForPictures();
begin();
settleQuotes(body);
loadedHtml = bodyHtml();
