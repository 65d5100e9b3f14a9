import {button, el, Part} from '../common/dom.js';
import {MailFrame} from '../common/frame.js';
import {beginningOf, isTooLong} from '../common/longtext.js';
import {invitationButtons, meetingCard} from '../common/meeting.js';
import {isSame} from '../common/people.js';
import {asFarAsItCanBeDrawn, isTooHeavy} from '../common/plainly.js';
import {hasOwnColors} from '../common/styles.js';
import {text} from '../common/texts.js';
import {Attachments} from './attachments.js';
import {drawHead, drawLine, drawSubject} from './head.js';

// With those of the addresses behind its links, which may lead there by way of another site.
const wordsOf = html => new DOMParser().parseFromString(html.replace(/<(?!a )[^>]*>|<|%(25)*[\da-f]{2}/gi, ' '), 'text/html').body.textContent.match(/[\p{L}\p{N}]+/gu) ?? [];

// Most programs say in the mail what they say in the meeting, in other lines and between other words.
function repeats(mail, notes) {
    const said = new Set(wordsOf(mail)), words = wordsOf(notes);
    return words.filter(word => said.has(word)).length >= words.length * 0.8;
}

// One mail: a single line while it is folded, else head, meeting, body and files.
export class Card {
    isOpen = false;
    #top = new Part('.top', (mail, isOpen) => (isOpen ? drawHead : drawLine)(mail, this.session));
    #subject = new Part('.subject', mail => drawSubject(mail, this.session));
    #meetings = new Part('.meetings', meetings => meetings.map(
        meeting => meetingCard(meeting, this.session.me, invitationButtons(meeting, this.session.me))));
    #notes = el('.notes');
    #notesFrame;
    #compared = {whole: ''}; // the text of the mail, and that of its meeting
    #body = el('.body');
    #files = new Attachments;
    #frame;
    #framedContent;
    #isNear = false;
    #whole; // the text that the person wants to see to its end, and the "content" that it belongs to

    // It shows nothing before the first setOpen.
    constructor(mail, session, toggled) {
        Object.assign(this, {id: mail.emailId, mail, session, toggled});
        this.element = el('article.mail', {}, this.#top.element);
        Object.assign(this.#top.element, {
            tabIndex: 0,
            onclick: () => getSelection().isCollapsed && this.#toggle(),
            onkeydown: event => {
                if (event.target === event.currentTarget && ['Enter', ' '].includes(event.key)) {
                    event.preventDefault();
                    this.#toggle();
                }
            },
        });
        this.#top.element.setAttribute('role', 'button');
    }

    setOpen(isOpen) {
        const toggles = isOpen !== this.isOpen;
        this.isOpen = isOpen;
        this.element.classList.toggle('open', isOpen);
        this.#top.element.ariaExpanded = isOpen;
        if (isOpen && !this.#body.parentNode)
            this.element.append(this.#subject.element, this.#meetings.element, this.#notes, this.#body, this.#files.element);
        this.show(this.mail);
        if (toggles)
            this.toggled(this);
    }

    show(mail) {
        const wasUnwanted = this.mail.isUnwanted;
        this.mail = mail;
        if (mail.isUnwanted !== wasUnwanted)
            this.#framedContent = this.#whole = undefined; // with its pictures now, or without
        const {emailId, subject, from, to, cc, bcc, summary, attachment = [], calendar = []} = mail;
        const isElsewhere = mail.isThrownAway && this.session.isAside(mail);
        const sentDateStr = mail.isDraft ? text('draft') :
            isElsewhere ? `${mail.label[0].name} · ${mail.sentDateStr}` : mail.sentDateStr;
        this.element.classList.toggle('unread', !mail.isRead);
        if (!this.isOpen) {
            const marks = {hasFiles: attachment.length > 0, hasMeeting: calendar.length > 0};
            return this.#top.show({from, subject, summary, sentDateStr, ...marks}, false);
        }
        this.#top.show({emailId, from, to, cc, bcc, sentDateStr}, true);
        this.showSubject();
        this.#meetings.show(calendar.filter(meeting => !this.#isAnswerTo(meeting)));
        this.#files.show(attachment);
        this.#showNotes();
        this.#showContent();
    }

    showSubject() {
        const {emailId, groupId, subject} = this.mail;
        if (this.isOpen)
            this.#subject.show({emailId, groupId, subject, topic: this.session.topic ?? subject});
    }

    get #place() {
        return {session: this.session.id, mail: `${this.session.me} ${this.id}`};
    }

    // What the reader has written about somebody else's meeting only says what the invitation's card shows.
    #isAnswerTo({organizer}) {
        const {me} = this.session;
        return isSame(this.mail.from.address, me) && !isSame(organizer.address, me);
    }

    // The card is near the screen, so it is worth a frame.
    showBody() {
        this.#isNear = true;
        this.#showNotes();
        this.#showContent();
    }

    showFile(file) {
        this.show({...this.mail, attachment: this.mail.attachment?.map(old => old.fileId === file.fileId ? file : old)});
    }

    reloadPictures(cid) {
        this.#frame?.reloadPictures(cid);
    }

    remove() {
        this.#frame?.remove();
        this.#notesFrame?.remove();
        this.element.remove();
    }

    #toggle() {
        this.setOpen(!this.isOpen);
        if (this.isOpen)
            this.showBody();
    }

    // The meeting's own text, where the mail that brings it says something else.
    #showNotes() {
        const {emailId, content, calendar = []} = this.mail;
        if (content === '' || !this.#isNear)
            return;
        const whole = calendar.find(({latestEmailId, isOneOfSeries, summary}) => (latestEmailId === emailId || isOneOfSeries) && summary)?.summary ?? '';
        if (content === this.#compared.content && whole === this.#compared.whole)
            return; // a long mail has many words
        this.#compared = {content, whole};
        const told = beginningOf(whole);
        const notes = told && !repeats(content ?? '', told) ? told : '';
        this.#notesFrame?.remove();
        this.#notesFrame = notes ? new MailFrame(this.#notes, asFarAsItCanBeDrawn(notes, this.#place), {owner: '', findKeywords: this.session.findKeywords, place: this.#place}) : undefined;
    }

    // A mail without a text has no "content"; an empty one is still on the server.
    #showContent() {
        const {content, wholeSize, isRefused, bringsQuote} = this.mail;
        if (content === undefined || content === this.#framedContent)
            return;
        this.#frame?.remove();
        this.#frame = this.#framedContent = undefined;
        if (!content && isRefused)
            return this.#body.replaceChildren(el('.refused', {}, text('refused')));
        if (!content || !this.#isNear)
            return this.#body.replaceChildren(el('.loading', {title: text('loading')}, el('i'), el('i'), el('i')));
        this.#body.replaceChildren();
        const whole = this.#whole?.content === content && this.#whole.text, place = this.#place;
        const shown = asFarAsItCanBeDrawn(whole || beginningOf(content), place);
        this.#body.classList.toggle('paper', hasOwnColors(shown));
        const told = (metConditions, width) => this.session.ask('mailShown', {emailId: this.id, metConditions, width});
        this.#frame = new MailFrame(this.#body, shown, {owner: this.session.me, findKeywords: this.session.findKeywords, showsQuote: bringsQuote, isUnwanted: this.mail.isUnwanted, place, told});
        this.#framedContent = content;
        if (isTooHeavy(place)) // it is passed on as it is shown
            this.session.ask('mailShown', {emailId: this.id, isPlain: true});
        if (!whole && isTooLong(content))
            this.#body.append(button('link.quote', event => this.#showWhole(event.target), text('showRest', Math.ceil((wholeSize ?? content.length) / 1e6))));
        if (this.#frame.hasQuote)
            this.#body.append(this.#quoteButton());
        window.zorvanPlugin?.tell('mail', this.mail, this.element);
    }

    async #showWhole(pressed) {
        pressed.disabled = true;
        const {content, wholeSize} = this.mail;
        const [mail] = wholeSize ? await this.session.mails([this.id], true) : [this.mail];
        if (!mail || content !== this.#framedContent)
            return; // it has gone, or another text has come
        this.#whole = {content, text: mail.content};
        this.#framedContent = undefined;
        this.#showContent();
    }

    #quoteButton() {
        const label = () => text(this.#frame.showsQuote ? 'hideQuote' : 'showQuote');
        const toggle = button('link.quote', () => {
            this.#frame.toggleQuote();
            toggle.textContent = label();
        }, label());
        return toggle;
    }
}
