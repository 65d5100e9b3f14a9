// Undo and redo. The browser undoes its own commands, one at a time. A step of several commands, or with direct
// changes of the document, is written down here, and is due when the text is again as the step left it.
const Steps = {
  done: [],
  undone: [],
  open: null, // the changes of the step that is being made
  replaying: false,
  arrived: { mark: '', text: '' }, // by itself, and no part of any step
  command: { undo: () => document.execCommand('undo'), redo: () => document.execCommand('redo') },

  make(work) {
    Caret.restore();
    const changes = this.open = [];
    try {
      work();
    } finally {
      this.open = null;
    }
    if (changes.length > 1 || (changes.length && changes[0] !== this.command)) {
      this.done.push({ changes, after: fingerprint(), look: Signature.look() });
      Caret.endTyping();
    }
    Style.report(true);
  },

  // Inside make: a direct change, and the way back.
  change(redo, undo) {
    redo();
    this.noted({ redo, undo });
  },
  setAttribute(element, name, value) {
    const set = text => () => text === null ? element.removeAttribute(name) : element.setAttribute(name, text);
    this.change(set(value), set(element.getAttribute(name)));
  },
  setStyle(element, property, value) {
    const draft = workshop.createElement('p');
    draft.style.cssText = element.style.cssText;
    draft.style.setProperty(property, value);
    this.setAttribute(element, 'style', draft.style.cssText);
  },
  replace(node, successor = document.createTextNode('')) {
    this.change(() => node.replaceWith(successor), () => successor.replaceWith(node));
  },

  noted(change) {
    if (!this.replaying) {
      this.open?.push(change);
      this.undone = [];
    }
    Backup.schedule();
  },

  undo() {
    const commandsLeft = document.queryCommandEnabled('undo');
    const last = this.done.at(-1);
    const isDue = last && last.after === fingerprint() && last.look === Signature.look();
    const step = last && (!commandsLeft || isDue) ? this.done.pop()
               : commandsLeft ? { changes: [this.command] } : null;
    if (!step)
      return;
    this.replay([...step.changes].reverse(), 'undo');
    this.undone.push(step);
  },
  redo() {
    const step = this.undone.pop();
    if (!step)
      return;
    this.replay(step.changes, 'redo');
    if ('after' in step)
      this.done.push(step);
  },
  replay(changes, direction) {
    this.replaying = true;
    changes.forEach(change => change[direction]());
    this.replaying = false;
    Indent.ends = new WeakMap(); // other blanks may stand there now
    Signature.renew();
    Backup.schedule();
    Style.report(true);
  },
};

// Where a pasted picture is stored doesn't count: that comes later. Other attributes may hold "<img", too.
const withoutStored = html => html.replace(/<img (?:[^"<>]|"[^"]*")*>/g,
  picture => picture.includes(PICTURE_ID) ? picture.replace(/ src="[^"]*"/, '') : picture);

const fingerprint = () => hashOf(withoutStored(body.innerHTML.replace(Steps.arrived.text, () => Steps.arrived.mark)
  .replace(Signature.own()?.outerHTML ?? '', '').replaceAll(` ${ANSWERED}=""`, '')));

// The order within a tag does not count: the browser puts undone attributes and styles back at other places.
function hashOf(html) {
  let whole = 0, tag = null;
  for (let i = 0; i < html.length; ++i) {
    const code = html.charCodeAt(i);
    if (html[i] === '<')
      tag = 0;
    if (tag !== null && html[i] !== '>') {
      tag += code * code;
    } else {
      whole = Math.imul(whole, 31) + (tag ?? code) | 0;
      tag = null;
    }
  }
  return whole;
}

const run = (command, value = null) => {
  const work = () => document.execCommand(command, false, value);
  /^insert(HTML|NewlineInQuotedContent|Paragraph)$/.test(command) ? Bulk.part(work) : work();
};
const runStep = (command, value) => Steps.make(() => run(command, value));

function qzt_editor_undo() { Steps.undo(); }
function qzt_editor_redo() { Steps.redo(); }

