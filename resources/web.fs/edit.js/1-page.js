'use strict';
// The editor's script: the files of this folder, joined. The view runs it beside a page whose own scripts are
// off, and the program calls the functions named qzt_... The document is the mail, so whatever only the editor
// needs lies in style sheets that are no part of it.

const body = document.body;
const SIGNATURE = 'zorvan-sig';
const FOLD = '-qZt-show-quote-placeholder';
const STRANGERS_MAIL = 'zorvan-letter'; // around a stranger's mail that is edited as new
const AWAITED = '-qZt-awaited-text'; // stands for a quoted text that is still on the server
const QUOTE = `.${FOLD}, blockquote[type=cite], .zorvan-mail`;
const TEMPLATE_PICTURE = '-qZt-tpl-img';
const PICTURE_ID = 'data-qzt-cid'; // on the person's own pictures
const PASTED_QUOTE = 'data-qzt-pasted';
const LINE_END = 'Apple-interchange-newline'; // on what the engine adds to whole lines that are copied
const UNSEEN = 'data-qzt-unseen'; // while a mail is made ready, on what a quoted one hides
const ANSWERED = 'data-qzt-answered'; // on a quote in which the person has written
const LINE_HEIGHT = '1.5';
// An individual mail has each recipient's name where this sign stands. In the links and pictures of others it would tell
// them whom the person writes to, so an invisible letter parts it there.
const NAME_SIGN = '%To.Name%', PARTED_SIGN = '%To.\u2060Name%';

const tell = (command, value = '', answered) => callNative(`${command}=${value}`, answered);
// As it is stored. What the person has written into a signature is no part of one when the text is opened again.
const bodyHtml = () => Signature.written().reduce(
  (html, element) => html.replace(element.outerHTML, text => text.replace(` class="${SIGNATURE}"`, '')),
  body.innerHTML.trim());
const elementOf = node => node?.nodeType === Node.ELEMENT_NODE ? node : node?.parentElement;
const isQuoted = node => Boolean(elementOf(node)?.closest('blockquote[type=cite], .zorvan-mail'));
// What is made in here loads no picture.
const workshop = document.implementation.createHTMLDocument();

flattenGrids(body);
callNative.showText();

// A new mail is a whole page inside the page for drafts. Its head is no part of the text.
body.querySelectorAll('meta, title').forEach(element => element.remove());
if (body.style.fontFamily)
  body.style.fontFamily += ', sans-serif';

function addSheet(rules) {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(rules);
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet];
  return sheet;
}

// White in both looks, as the recipient sees it.
addSheet(`
  html { background: #fff; color-scheme: light; }
  body { box-sizing: border-box; min-height: 100vh; margin: 0; padding: 8px; outline: none; color: #000;
         font: 14px/${LINE_HEIGHT} Arial, sans-serif; overflow-wrap: break-word; }
  :where(address, blockquote, dd, div, dt, h1, h2, h3, h4, h5, h6, li, p, pre, td, th) { unicode-bidi: plaintext; }
  img[${PICTURE_ID}] { max-width: 100%; }
  .${AWAITED}::before { color: #525b6c; content: attr(data-note); }
  .${TEMPLATE_PICTURE} { height: 20px; vertical-align: text-bottom; }
  ::-webkit-scrollbar { width: 10px; height: 10px; }
  ::-webkit-scrollbar-thumb { background: #a3abb9; border: 2px solid #fff; border-radius: 5px; }`);

// The quoted mail shows as three dots until the caret, a selection or a deletion comes near it.
const Fold = {
  dots: encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="18" height="4" fill="#525b6c">' +
    '<circle cx="2" cy="2" r="1.5"/><circle cx="9" cy="2" r="1.5"/><circle cx="16" cy="2" r="1.5"/></svg>'),
  sheet: addSheet(''),
  element: null,

  close() {
    const found = body.getElementsByClassName(FOLD);
    // Answers between the lines have split the quote, and must stay in sight, as those within them.
    const answered = found[0]?.querySelector(`[${ANSWERED}]`) || [...found[0]?.childNodes ?? []].some(
      node => node.previousSibling?.nodeName === 'BLOCKQUOTE' && node.textContent.trim());
    if (found.length !== 1 || answered)
      return this.open();
    this.element = found[0];
    this.sheet.replaceSync(`
      .${FOLD} { width: 34px !important; height: 18px !important; margin: 8px 0 !important; padding: 0 !important;
                 border: none !important; border-radius: 9px; overflow: hidden; font-size: 0 !important; cursor: pointer;
                 background: #eceef2 url("data:image/svg+xml,${this.dots}") center no-repeat !important; }
      .${FOLD} > * { display: none !important; }`);
  },
  open() {
    this.element = null;
    this.sheet.replaceSync('');
  },
  // True when it has opened.
  openFor(range) {
    const touched = Boolean(this.element && range.intersectsNode(this.element));
    if (touched)
      this.open();
    return touched;
  },
};

// The program keeps a copy of the text, for the case that this page's process ends. It is never much older than half
// a second, and a text that takes long to send is sent less often.
const Backup = {
  timer: null,
  cost: 0, // milliseconds

  schedule() {
    this.timer ??= setTimeout(() => this.sendIfDue(), Math.min(500, Math.round(this.cost * 10)));
  },
  sendIfDue() {
    if (this.timer === null)
      return;
    clearTimeout(this.timer);
    this.timer = null;
    const start = performance.now();
    tell('caret', Caret.place()); // first, so that the text never comes back without it
    tell('save', bodyHtml());
    this.cost = performance.now() - start;
  },
};
