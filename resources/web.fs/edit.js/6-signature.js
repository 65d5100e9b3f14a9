// The program's choice and no part of any step, so that no undoing brings back that of another account.
const Signature = {
  known: null, // as it was put in; one that differs holds words of the person's
  former: new Set(),

  all: () => [...body.getElementsByClassName(SIGNATURE)].filter(element => !isQuoted(element)),

  replace(html) {
    const untouched = bodyHtml() === loadedHtml, own = this.own();
    this.former.add(this.known);
    const fresh = own ?? document.createElement('div');
    fresh.innerHTML = html;
    this.known = fresh.innerHTML;
    this.former.delete(this.known);
    if (!own && html)
      this.add(fresh);
    if (untouched)
      loadedHtml = bodyHtml();
    Backup.schedule();
  },
  add(fresh) {
    fresh.className = SIGNATURE;
    fresh.setAttribute('style', 'padding:0;margin:0;');
    const quote = body.querySelector(QUOTE);
    const next = [...body.children].find(child => child.contains(quote) && !child.contains(Caret.element));
    body.insertBefore(fresh, next ?? null);
  },
  // The one without a word of the person's.
  own() { return this.all().find(element => element.innerHTML === this.known); },
  written() { return this.all().filter(element => element.innerHTML !== this.known); },
  // An undone deletion may have brought back one from before a change of the account.
  renew() {
    for (const element of this.all())
      if (this.former.has(element.innerHTML))
        element.innerHTML = this.known;
    this.all().filter(element => element.innerHTML === this.known).slice(0, -1).forEach(element => element.remove());
  },
};

function qzt_editor_replace_sig({ signature }) { Signature.replace(signature); }
