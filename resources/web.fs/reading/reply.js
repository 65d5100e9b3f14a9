import {request} from '../common/bridge.js';
import {button, el, icon, iconButton, once, Part} from '../common/dom.js';
import {isSame, nameOf} from '../common/people.js';
import {text} from '../common/texts.js';
import {topicOf, withoutGaps} from './head.js';
import {quoteOf} from './quote.js';

const MOST = 1000; // recipients
const LONGEST = 48; // letters of an address
const NO_ADDRESS = '""'; // of a sender who has none
const KEEPING = 300; // milliseconds between two reports of what is being typed

function recipientsOf({from, replyTo, to = [], cc = []}, {me, isCorrespondent, person}) {
    const isOwn = isSame(from.address, me);
    const named = replyTo?.length <= MOST ? replyTo.filter(({address}) => !isSame(address, me)) : [];
    const answered = (named.length ? named : [from]).map(person => ({...person, showsAddress: from.showsAddress || !isSame(person.address, from.address)}));
    // What follows an own mail to several is meant for the one whose page this is.
    const correspondent = isOwn && person ? [...to, ...cc].filter(({address}) => isSame(address, person.address)) : [];
    // A form on one's own website writes to oneself in one's own name, and names the visitor for answers.
    const isSent = isOwn && ![...to, ...cc].some(({address}) => isSame(address, me));
    const all = correspondent.length ? correspondent : [...isSent ? [] : answered, ...isOwn || !isCorrespondent ? [...to, ...cc] : []];
    const known = new Set(['', NO_ADDRESS, me.toLowerCase()]);
    const others = all.filter(({address}) => known.size < known.add(address.toLowerCase()).size);
    // Who writes to thousands gets the answer alone.
    return (others.length > MOST ? answered : others.length ? others : [from.address === NO_ADDRESS ? {...from, address: ''} : from])
        .map(({address, nickName, shortName, showsAddress}) => ({address, nickName, shortName, ...showsAddress && {showsAddress}}));
}

// The end stays in sight, as it says whose the address is.
const shortAddress = address => address.length > LONGEST ? `${address.slice(0, LONGEST / 3)}…${address.slice(-LONGEST / 3 * 2)}` : address;

// Another address may bear the name of somebody whom the person knows, and what stands before its "@" is no name.
const clearName = person => person.nickName && !person.showsAddress ? person.nickName : shortAddress(person.address);

const shortName = person => clearName(person) === person.nickName ? person.shortName : clearName(person);

function nameList(persons) {
    const names = persons.map(persons.length > 1 ? shortName : clearName);
    if (names.length > 3)
        return text('names', names.slice(0, 2), text('others', names.length - 2));
    return names.length > 1 ? text('names', names.slice(0, -1), names.at(-1)) : names.join();
}

const replySubject = subject => /^\s*(re|aw|回复|答复)\s*[:：]/i.test(subject) ? subject : `Re: ${subject}`;

// Without what programs put in front of an answered one.

// The columns of a pasted table would run into each other.
const asHtml = typed => el('div', {}, typed.replaceAll('\t', '    ')).innerHTML.replace(/(?<=^| ) /gm, '&nbsp;').replaceAll('\n', '<br>');

const asText = html => {
    const page = new DOMParser().parseFromString(html, 'text/html');
    page.querySelectorAll('br').forEach(end => end.replaceWith('\n'));
    return page.body.textContent.replaceAll('\u00a0', ' ');
};

const newKey = () => Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('');

// The field at the foot of the page. Its recipients follow the newest mail that was in sight until the person types or
// changes them. What is typed belongs to the module, which keeps it as a draft.
export class QuickReply {
    static quote; // of the answer that was sent last, which leaves the page with it

    #draft; // {mail, toList, typed, key}
    #untold; // the draft as the module doesn't know it yet
    #pause; // until it is told of the next ones
    #mails = [];
    #newest;
    #topic; // that stands above the conversation
    #isTopicInSight = true;
    #bearers = new Map; // the addresses in the conversation, by short name
    #recipients = new Part('.recipients', (list, subject) => [text('to'), ...list.map(person => this.#token(person, list)), subject && el('span.subject', {dir: 'auto'}, withoutGaps(subject))]);
    #field = el('textarea', {rows: 1, dir: 'auto', oninput: () => this.#keep({typed: this.#field.value}), onclick: ({detail: clicks}) => clicks > 1 && this.#dropLineEnd()});
    #error = el('span.error', {hidden: true}, text('replyFailed'));
    #send = button('primary', once(() => this.#handOver('quickReply')), icon('icon_sent'), text('send'));

    constructor(session) {
        this.session = session;
        const toWindow = once(() => this.#handOver('switchEditor'));
        // A button that took the focus as it is pressed would move away under the pointer.
        const onmousedown = event => {
            if (event.target === this.#field)
                return;
            event.preventDefault();
            if (!event.target.closest('button'))
                this.#field.focus();
        };
        this.element = el('footer.reply', {hidden: true}, el('.box', {onmousedown, onkeydown: event => this.#onKey(event)},
            this.#recipients.element,
            el('.line', {}, icon('icon_reply_all'), this.#field, iconButton('icon_open_window', text('openInWindow'), toWindow)),
            el('.buttons', {}, this.#error, button('flat', toWindow, icon('icon_open_window'), text('openInWindow')), this.#send)));
    }

    // Takes up what was typed in answer to one of these mails.
    async load(mails) {
        const {reply} = await this.session.ask('keptReply', {emailIds: mails.map(mail => mail.emailId)});
        if (reply && !this.#draft)
            this.#draft = {...reply, mail: mails.find(({emailId}) => emailId === reply.emailId), typed: asText(reply.body)};
    }

    // A window that may have taken the text over has closed.
    async takeBack() {
        if (this.#draft)
            return;
        await this.load(this.#mails);
        this.start();
    }

    // Another page has sent this text, or a window has taken it over.
    dropHandedOver({draftKey, body}) {
        if (this.#draft?.key !== draftKey || asText(asHtml(this.#draft.typed)) !== asText(body))
            return;
        this.#untold = undefined;
        this.#field.value = '';
        this.#setDraft(undefined);
    }

    // The person goes on with this text in another page.
    followTyping({draftKey: key, emailId, toList, body}) {
        const mail = this.#mails.find(mail => mail.emailId === emailId);
        if (!mail || this.#untold || (this.#draft && this.#draft.key !== key))
            return;
        const typed = asText(body);
        this.#field.value = typed;
        this.#setDraft(typed ? {key, mail, toList, typed} : undefined);
    }

    // In the document now.
    start() {
        this.#field.value = this.#draft?.typed ?? '';
        this.#draw();
        if (callNative.wasWrittenIn)
            this.#field.focus();
        callNative.wasWrittenIn = false;
    }

    setTopic(topic) {
        this.#topic = topicOf(topic);
        this.#draw();
    }

    setTopicInSight(isInSight) {
        this.#isTopicInSight = isInSight;
        this.#draw();
    }

    // `mails` are those on the page, oldest first.
    answer(mails, unseenIds) {
        this.#mails = mails;
        this.#bearers = new Map;
        for (const {from, to = [], cc = []} of mails)
            for (const {shortName, address} of [from, ...to, ...cc].filter(({shortName}) => shortName))
                this.#bearers.set(shortName.toLowerCase(), (this.#bearers.get(shortName.toLowerCase()) ?? new Set).add(address.toLowerCase()));
        // What was passed on is no part of the talk, except with the one who got it.
        const kept = mails.filter(mail => !this.session.isAside(mail) && !unseenIds.has(mail.emailId));
        this.#newest = kept.findLast(mail => this.session.isCorrespondent || !mail.isPassedOn) ?? kept.at(-1) ?? mails.at(-1);
        this.#draw();
    }

    get #current() {
        return this.#draft ?? (this.#newest && {mail: this.#newest, toList: recipientsOf(this.#newest, this.session), typed: ''});
    }

    #keep(change) {
        const draft = {key: newKey(), ...this.#current, ...change};
        if (draft.typed)
            this.#setDraft(draft);
        else // whom the person has taken out stays out of the next one, too
            this.#setDraft(draft.toList.length < recipientsOf(draft.mail, this.session).length ? {...draft, key: newKey()} : undefined);
        this.#untold = draft;
        this.#tellSoon();
    }

    // The first letter at once, as the mail may be gone a moment later.
    #tellSoon() {
        if (this.#pause || !this.#untold)
            return;
        this.tell();
        this.#pause = setTimeout(() => {
            this.#pause = undefined;
            this.#tellSoon();
        }, KEEPING);
    }

    #setDraft(draft) {
        this.#draft = draft;
        this.#draw();
    }

    async tell() {
        const draft = this.#untold;
        this.#untold = undefined;
        if (!draft)
            return;
        await this.#request('keepReply', draft);
        // It was not taken: somebody writes on in a window of its own, so this one becomes another draft.
        if (this.#draft?.key === draft.key && !draft.isAnother)
            this.#keep({key: newKey(), isAnother: true});
    }

    // The module answers only when it could not take the reply.
    #request(type, {mail: {emailId, subject}, toList, typed, key}, quote) {
        return request(type, {sessionId: this.session.id, account: this.session.me, draftKey: key,
                              allInfo: {emailId, toList, subject: replySubject(subject), body: asHtml(typed), quote}});
    }

    // Of two in the conversation who go by one short name, neither is called so alone.
    #withClearNames(persons) {
        const isShared = ({nickName, shortName}) => (persons.length > 1 || nickName === shortName) && this.#bearers.get(shortName?.toLowerCase())?.size > 1;
        return persons.map(person => isShared(person) ? {...person, showsAddress: true} : person);
    }

    #draw() {
        const reply = this.#current;
        this.element.hidden = !reply?.toList.some(({address}) => address); // devices write without a sender
        if (this.element.hidden)
            return;
        const toList = this.#withClearNames(reply.toList);
        this.element.classList.toggle('typed', reply.typed !== '');
        this.#field.placeholder = this.#field.ariaLabel = text('replyTo', nameList(toList));
        this.#send.disabled = reply.typed.trim() === '';
        // A correspondent's mails are about many things, and the answered one may not be in sight. In a conversation, too,
        // one can have a subject of its own, which stands nowhere else.
        const {subject} = reply.mail;
        const isTold = !this.session.isCorrespondent && this.#isTopicInSight && [undefined, topicOf(subject)].includes(this.#topic);
        this.#recipients.show(toList, !isTold && replySubject(subject));
        this.#fitField(reply.typed);
    }

    // Where the page scrolls only because of the field's height, it would jump to its top.
    #fitField(typed) {
        const place = scrollY;
        this.#field.style.height = '';
        if (!typed)
            return;
        this.#field.style.height = `${this.#field.scrollHeight}px`;
        if (scrollY !== place)
            scrollTo({top: place});
    }

    #token(person, all) {
        const remove = once(() => {
            this.#field.focus();
            this.#keep({toList: all.filter(other => other !== person)});
        });
        return el('span.chip', {title: person.address}, el('span', {}, clearName(person)),
                  all.length > 1 && iconButton('icon_close_small', text('remove', nameOf(person)), remove));
    }

    // Three clicks on a line, or two behind it, also mark its end, which nobody sees. The next key would join the lines.
    #dropLineEnd() {
        const {value, selectionStart, selectionEnd} = this.#field;
        if (value.slice(selectionStart, selectionEnd).endsWith('\n'))
            this.#field.selectionEnd = selectionEnd - 1;
    }

    // From an empty line, the engine would go to the top of the text. Answers whether it is one.
    #staysOnLine({key, ctrlKey, shiftKey}) {
        const {value, selectionStart, selectionEnd, selectionDirection} = this.#field;
        const place = selectionDirection === 'backward' ? selectionStart : selectionEnd;
        const isEmpty = key === 'Home' && !ctrlKey && [place - 1, place].every(at => [undefined, '\n'].includes(value[at]));
        if (isEmpty && !shiftKey)
            this.#field.setSelectionRange(place, place);
        return isEmpty;
    }

    #onKey(event) {
        if (event.key.length > 1) // such as Ctrl, the first half of Ctrl+Q
            this.tell();
        if (event.key === 'Enter' && (event.ctrlKey || event.metaKey) && !this.#send.disabled)
            this.#handOver('quickReply');
        else if (event.key === 'Escape' && !event.isComposing)
            document.activeElement.blur();
        else if (event.target !== this.#field || !this.#staysOnLine(event))
            return;
        event.preventDefault();
    }

    async #handOver(type) {
        const reply = this.#current;
        this.#field.value = '';
        this.#error.hidden = true;
        this.#untold = undefined;
        this.#setDraft(undefined);
        document.activeElement.blur();
        if (type === 'quickReply') // a window sees to the quote itself
            QuickReply.quote = quoteOf(this.#request('quotableText', reply, ''));
        await this.#request(type, reply, type === 'quickReply' ? await QuickReply.quote : undefined);
        const since = this.#draft;
        if (since)
            this.#request('keepReply', {...since, typed: ''}); // it goes on in the one that has come back
        this.#draft = reply;
        this.#field.value = since ? `${reply.typed}\n${since.typed}` : reply.typed;
        this.#error.hidden = false;
        this.#keep({typed: this.#field.value});
    }
}
