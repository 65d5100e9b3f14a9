function insert(html) {
  Steps.make(() => {
    run('insertHTML', html);
    Caret.reveal();
  });
}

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

function qzt_editor_insert_html(html, options) {
  if (options?.position === 'top')
    Caret.toStart();
  insert(html);
}

// A part of the quoted mail has come from the server.
function qzt_editor_reload_parts() {
  for (const picture of body.querySelectorAll('img[src^="cid:" i]'))
    if (!picture.naturalWidth)
      picture.setAttribute('src', picture.getAttribute('src'));
}

const Paste = {
  plain: false,
  coming: new Set(), // promises for the pictures that are being stored

  html(text) {
    const cleaned = Clean.html(text), contents = new Map();
    for (const picture of cleaned.querySelectorAll('img[src^="data:" i]')) {
      contents.set(markOwn(picture), picture.getAttribute('src').split(',')[1].replace(/\s/g, ''));
      picture.removeAttribute('src');
    }
    if (cleaned.innerHTML)
      this.insert(cleaned.innerHTML, contents);
  },

  picture(file) {
    const picture = workshop.createElement('img'), id = markOwn(picture);
    if (Clean.pictures.test(`data:${file.type};base64,`))
      this.insert(picture.outerHTML, new Map([[id, this.read(file)]]));
  },

  async read(file) {
    let bytes = '';
    for (const byte of new Uint8Array(await file.arrayBuffer()))
      bytes += String.fromCharCode(byte);
    return btoa(bytes);
  },

  // Pictures take a while to be stored. They have their places by then, as the person types on.
  insert(html, contents) {
    insert(html);
    for (const [id, content] of contents) {
      const stored = this.store(body.querySelector(`[${PICTURE_ID}="${id}"]`), content)
        .finally(() => this.coming.delete(stored));
      this.coming.add(stored);
    }
  },

  async store(picture, content) {
    const base64 = await content;
    const stored = await new Promise(answered => tell('webkitFakeBase64', base64, answered));
    stored ? showFile(picture, stored) : picture.remove();
    Backup.schedule();
  },

  // False for plain text, which the browser inserts best.
  take(data) {
    const plain = this.plain;
    const picture = [...data.files].find(file => file.type.startsWith('image/'));
    this.plain = false;
    if (plain)
      runStep('insertText', data.getData('text/plain'));
    else if (data.types.includes('text/html'))
      this.html(data.getData('text/html'));
    else if (picture)
      this.picture(picture);
    else
      return false;
    return true;
  },
};

const SelectionManager = { insertHTMLAtLastRange: html => { Paste.html(html); } };

function qzt_editor_pastePlainText() {
  Paste.plain = true;
  tell('plaintext');
}
// This call can overtake the paste that it follows.
function qzt_editor_unsetPastePlainText() { setTimeout(() => { Paste.plain = false; }, 1000); }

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

function qzt_editor_change_image_size(percent) {
  withClickedPicture(picture => {
    const width = Math.round(picture.naturalWidth * percent / 100);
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
  const texts = [];
  for (const walk = document.createTreeWalker(body, NodeFilter.SHOW_TEXT); tag && walk.nextNode();)
    if (walk.currentNode.data.includes(tag) && !isQuoted(walk.currentNode))
      texts.push(walk.currentNode);
  Steps.make(() => {
    for (const picture of [...document.images].filter(picture => picture.getAttribute('data-replace') === tag)) {
      Caret.selectNode(picture);
      run('delete');
    }
    for (const text of texts)
      Steps.replace(text, document.createTextNode(text.data.replaceAll(tag, '')));
  });
}

const Signature = {
  known: null, // as it was put in; one that differs holds words of the person's

  all: () => [...body.getElementsByClassName(SIGNATURE)].filter(element => !isQuoted(element)),

  replace(html) {
    const fresh = document.createElement('div');
    fresh.className = SIGNATURE;
    fresh.setAttribute('style', 'padding:0;margin:0;');
    fresh.innerHTML = html;
    const former = this.all().find(element => element.innerHTML === this.known);
    const quote = body.querySelector(`.${FOLD}, blockquote[type=cite], .zorvan-mail`);
    const next = [...body.children].find(child => child.contains(quote) && !child.contains(Caret.element));
    if (former)
      Steps.replace(former, fresh);
    else if (html)
      Steps.change(() => body.insertBefore(fresh, next ?? null), () => fresh.remove());
    this.known = fresh.innerHTML;
  },
};

function qzt_editor_replace_sig({ signature }) { Steps.make(() => Signature.replace(signature)); }

