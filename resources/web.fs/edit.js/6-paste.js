const Paste = {
  plain: false,
  coming: new Set(), // promises for the pictures that are being stored

  html(text, words = '') {
    const cleaned = Clean.html(text, words), contents = new Map();
    const cell = this.singleCell(cleaned);
    if (cell?.querySelector('a'))
      cleaned.replaceChildren(...cell.childNodes);
    else if (cell)
      return this.text(this.wordsOf(cell));
    for (const picture of cleaned.querySelectorAll('img:is([src^="data:" i], [src^="file:"])')) {
      const address = picture.getAttribute('src');
      if (!address.startsWith('file:') || Clean.officePictures.test(address)) {
        contents.set(markOwn(picture), address.replace(/^data:[^,]*,|\s/gi, ''));
        picture.removeAttribute('src');
      }
    }
    this.makeItems(cleaned);
    const lineEnd = cleaned.querySelector(`.${LINE_END}`);
    if (Caret.keepLineEnd())
      lineEnd?.remove();
    else if (lineEnd?.previousElementSibling?.matches('ul, ol')) // the engine would make an empty item of it
      Caret.element.closest('li') ? lineEnd.remove() : lineEnd.removeAttribute('class');
    this.trimParagraphs(cleaned, words);
    this.keepLastBlank(cleaned);
    if (/^pre/.test(getComputedStyle(Caret.element).whiteSpace))
      this.joinLines(cleaned);
    if (cleaned.innerHTML)
      this.insert(cleaned.innerHTML, contents);
  },

  // Lines that come into an empty item become items, as those of a plain text do. The engine would put all into that one, and
  // mix them up when the Return key parts them.
  makeItems(root) {
    const item = Caret.element.closest('li, td, th'), letters = text => text.replace(/\s/g, '');
    const lines = [...root.querySelectorAll('div, p')].filter(line => line.textContent.trim() && !line.querySelector(Bulk.blocks));
    if (item?.localName !== 'li' || item.textContent.trim() || item.querySelector('img') || lines.length < 2 ||
        root.querySelector('img, ol, table, ul') || letters(lines.map(line => line.textContent).join('')) !== letters(root.textContent))
      return;
    const list = workshop.createElement(item.parentElement.localName);
    for (const line of lines) {
      const copy = list.appendChild(workshop.createElement('li'));
      copy.style.cssText = `${line.style.cssText}; display: list-item; margin: 0; text-indent: 0`; // as close as the others
      copy.append(...line.childNodes);
    }
    root.replaceChildren(list);
  },

  // Within a plain text each line end shows. Those of a pasted page's source would tear its sentences.
  joinLines(root) {
    const texts = [], isBlock = node => node instanceof Element && node.matches(Bulk.blocks);
    for (const walk = document.createTreeWalker(root, NodeFilter.SHOW_TEXT); walk.nextNode();)
      if (!walk.currentNode.parentElement.closest('pre, [style*="white-space: pre"]'))
        texts.push(walk.currentNode);
    for (const text of texts) {
      text.data = text.data.replace(/[ \t\r\n]+/g, ' ');
      if (text.previousSibling ? isBlock(text.previousSibling) : text.parentNode !== root && isBlock(text.parentNode))
        text.data = text.data.replace(/^ /, '');
      if (!text.data || (text.data === ' ' && isBlock(text.nextSibling)))
        text.remove();
    }
  },

  // The source of a paragraph may have blanks around its words, which don't show. The engine would show the first one, and the
  // Return key take the last one along: no item would ever be empty, and no list end. A blank that was copied together with a
  // word is among the plain words, too. The engine would drop it, and join that word to the next.
  trimParagraphs(root, words) {
    const ends = [['firstChild', 'nextSibling', /^[ \t\r\n]+/], ['lastChild', 'previousSibling', /(?<![ \t\r\n])[ \t\r\n]+$/]];
    for (const [child, sibling, blanks] of ends) {
      const unseen = [], isUnseen = node => node instanceof Text && !node.data.trim() && node[sibling];
      let node = root[child];
      for (; node && (isUnseen(node) || !(node instanceof Text)); node = node[isUnseen(node) ? sibling : child])
        if (isUnseen(node))
          unseen.push(node);
      const line = node?.parentElement;
      if (!line || line.closest(Bulk.blocks) === root || line.closest('pre, [style*="white-space: pre"]'))
        continue;
      unseen.forEach(text => text.remove());
      node.data = node.data.replace(blanks, '');
      if (blanks.test(words) && !words.includes('\n'))
        node.insertData(child === 'firstChild' ? 0 : node.length, '\u00a0');
    }
  },

  // The engine drops that behind a word, or breaks the line there. The line ends that word processors put around the words
  // are none, and would double it.
  keepLastBlank(root) {
    if (root.querySelector(Bulk.blocks))
      return;
    const isLineEnd = text => text?.includes('\n') && !text.trim();
    for (const end of ['firstChild', 'lastChild'])
      while (isLineEnd(root[end]?.data))
        root[end].remove();
    let last = root.lastChild;
    while (last?.lastChild)
      last = last.lastChild;
    if (last?.data)
      last.data = last.data.replace(/ $/, '\u00a0');
  },

  wordsOf: element => element.textContent.replace(/\s+/g, ' ').trim(),

  // That of a spreadsheet. Its words belong into the sentence, which a table would tear in two. A coloured table is a box
  // that somebody has made.
  singleCell(root) {
    const cells = root.querySelectorAll('td, th'), words = this.wordsOf(root);
    const isPlain = cells.length === 1 && !cells[0].querySelector(':not(a, b, font, i, span, u)') &&
                    !cells[0].closest('table[bgcolor], table[style*="background"]');
    return isPlain && words && this.wordsOf(cells[0]) === words ? cells[0] : null;
  },

  // It may be a file of the person's that a web page has named beside its words. Then these come instead.
  picture(file) {
    const picture = workshop.createElement('img'), id = markOwn(picture);
    if (Clean.pictures.test(`data:${file.type};base64,`))
      this.insert(picture.outerHTML, new Map([[id, this.read(file)]]), 'storeCopied');
  },

  async read(file) {
    let bytes = '';
    for (const byte of new Uint8Array(await file.arrayBuffer()))
      bytes += String.fromCharCode(byte);
    return btoa(bytes);
  },

  // Pictures take a while to be stored. They have their places by then, as the person types on.
  insert(html, contents, command = 'webkitFakeBase64') {
    insert(html);
    for (const [id, content] of contents) {
      const stored = this.store(body.querySelector(`[${PICTURE_ID}="${id}"]`), content, command)
        .finally(() => this.coming.delete(stored));
      this.coming.add(stored);
    }
  },

  async store(picture, content, command) {
    const written = await content; // in Base64, or the address of its file, which a page may have written there, too
    const isFile = Clean.officePictures.test(written);
    const stored = await new Promise(answered => tell(isFile ? 'storeFile' : command, written, answered));
    stored ? showFile(picture, stored) : picture.remove();
    if (!stored && command === 'storeCopied')
      this.words();
    Backup.schedule();
  },

  // The engine tells of none where it sees a file, and would let all of a page in by itself.
  words() {
    tell('askForWords', '', words => words && this.text(words));
  },

  text(text) {
    text = Clean.inOrder(text);
    if (Caret.keepLineEnd())
      text = text.replace(/\r?\n$/, '');
    let lines = text.split(/\r\n?|\n/);
    if (lines.length > 1 && Caret.element.closest('li, td, th')?.localName === 'li')
      lines = lines.filter(line => line.trim()); // the engine ends the list at an empty item
    Steps.make(() => {
      dropSelectedFrame();
      Style.keepPicked(() => {}); // a step of its own, apart from what is typed before and after
      leaveScript();
      if (lines.length > (text.includes('\t') ? 1 : Bulk.most)) {
        Bulk.insertLines(lines);
        Caret.reveal();
      } else {
        keepOrder(() => Bulk.type(lines.join('\n')));
      }
    });
  },

  // All of it: the engine would put items into an item and cells into a cell, and leave the caret elsewhere in a plain text.
  take(data) {
    const text = data.getData('text/plain'), html = data.getData('text/html');
    // Words of a PDF file come as HTML, too, and no tag ends their lines. They may name "Ann <ann@example.org>".
    const hasTags = (html === text ? /<(\/|br[ /]*>)/i : /<[a-z]/i).test(html);
    const plain = this.plain || (text && html && !hasTags);
    const picture = [...data.files].find(file => file.type.startsWith('image/'));
    this.plain = false;
    Caret.keepOffEdge();
    if (!plain && data.types.includes('text/html'))
      this.html(html, text);
    else if (!plain && picture)
      this.picture(picture);
    else if (!text && data.files.length)
      this.words();
    else if (text) // an empty clipboard takes no place of marked words
      this.text(text);
  },
};

const SelectionManager = { insertHTMLAtLastRange: html => { Paste.html(html); } };

function qzt_editor_pastePlainText() {
  Paste.plain = true;
  tell('plaintext');
}
// This call can overtake the paste that it follows.
function qzt_editor_unsetPastePlainText() { setTimeout(() => { Paste.plain = false; }, 1000); }
