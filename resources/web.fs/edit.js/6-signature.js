// The program's choice and no part of any step, so that no undoing brings back that of another account.
const Signature = {
  known: null, // as it was put in; one that says something else holds words of the person's
  former: new Set(),
  sent: null, // that of the person's mail which is edited as new, where it bears no mark

  begin() {
    this.sent = null;
    this.sent = this.all().length ? null : this.findSent(body.dataset.signed ?? '');
    this.known = this.all()[0]?.innerHTML ?? null;
  },
  // The mail has been cleaned since, and its pictures lie elsewhere.
  findSent(html) {
    const lookOf = element => `${element.querySelectorAll('img').length} ${element.textContent.replace(/\s+/g, ' ').trim()}`;
    const look = lookOf(Object.assign(workshop.createElement('div'), { innerHTML: html }));
    return look === '0 ' ? null : [...body.querySelectorAll('.zorvan-mail [style^="padding:0;margin:0"]')]
      .find(element => !element.closest(`blockquote, .${STRANGERS_MAIL}`) && lookOf(element) === look);
  },

  all() {
    const marked = [...body.getElementsByClassName(SIGNATURE)].filter(element => !isQuoted(element));
    return this.sent?.isConnected ? [...marked, this.sent] : marked;
  },

  replace(html) {
    const untouched = bodyHtml() === loadedHtml, own = this.own();
    const isFormatted = Boolean(own) && own.innerHTML !== this.known; // undoing that would put its words back into it
    const fresh = isFormatted ? own.cloneNode() : own ?? document.createElement('div');
    this.former.add(this.known);
    fresh.innerHTML = html;
    this.known = fresh.innerHTML;
    this.former.delete(this.known);
    [...Steps.done, ...Steps.undone].forEach(step => step.look = 0);
    if (isFormatted)
      own.replaceWith(fresh);
    else if (!own && html)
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
  // Who marks all of a mail and makes it larger has written no word into it.
  contentOf: html => html?.replace(/<img [^>]*?(src="[^"]*")[^>]*>|<[^>]*>/g, '$1'),
  isUntouched(element) { return this.contentOf(element.innerHTML) === this.contentOf(this.known); },
  // 0 unless the person has changed it.
  look() { return hashOf(this.own()?.innerHTML ?? this.known ?? '') - hashOf(this.known ?? ''); },
  // The one without a word of the person's.
  own() { return this.all().find(element => this.isUntouched(element)); },
  written() { return this.all().filter(element => !this.isUntouched(element)); },
  // An undone deletion may have brought back one from before a change of the account.
  renew() {
    for (const element of this.all())
      if (this.former.has(element.innerHTML))
        element.innerHTML = this.known;
    this.all().filter(element => element.innerHTML === this.known).slice(0, -1).forEach(element => element.remove());
  },
};

function qzt_editor_replace_sig({ signature }) { Signature.replace(signature); }
