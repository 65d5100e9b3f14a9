import {button, el} from '../common/dom.js';
import {text} from '../common/texts.js';
import {Card} from './card.js';
import {topicOf} from './head.js';
import {Heading} from './heading.js';
import {QuickReply} from './reply.js';

const NEAR = 600; // pixels from the screen at which a mail gets its frame
const ROW = 44; // a folded mail
const MOST_UNREAD = 100; // for which the person waits, so that no unread one is left out
const EDGE = 40; // pixels of a mail that don't show its sender yet
const MOST_OF_IT = 0.9; // of the heading
const GLANCE = 500; // milliseconds: what stays no longer was passed over, and is still to be read

const byAge = (a, b) => Number(BigInt(a.mail.displayPriority) - BigInt(b.mail.displayPriority)) || a.id - b.id;

// The mails of one session as cards, oldest first, between the heading and the quick reply.
export class Conversation {
    #cards = [];
    #removedIds = new Set; // an answer that is on its way may still hold them
    #unseenIds = new Set; // of what has come since the start
    #hasMore = false;
    #isPaging = false;
    #hasStarted = false;
    #lastScroll = 0;
    #glances = []; // timers
    #earlier = button('link.earlier', () => this.#showEarlier(), text('earlier'));
    #list = el('main', {}, this.#earlier);
    #near = new IntersectionObserver(entries => this.#forCardsOf(entries, card => card.showBody()), {rootMargin: `${NEAR}px 0px`});
    #inSight;
    #top = new IntersectionObserver(entries => this.reply.setTopicInSight(entries.at(-1).intersectionRatio >= MOST_OF_IT), {threshold: MOST_OF_IT});
    #awaited = new Set; // open cards that are still to come in sight
    #foot = new ResizeObserver(() => this.#lookAboveTheReply());
    #onScroll = () => this.#pageAtTheTop();

    constructor(session) {
        this.session = session;
        this.heading = new Heading(session);
        this.reply = new QuickReply(session);
        this.element = el('.conversation', {}, this.heading.element, this.#list, this.reply.element);
        this.#lookAboveTheReply();
        this.#foot.observe(this.reply.element);
    }

    // Fetches what the first picture needs.
    async load() {
        this.loadGroupInfo();
        do
            this.#add(await this.#nextMails(), false);
        while (this.#hasMore && this.#lacksWhatIsWanted);
        await this.reply.load(this.#cards.map(card => card.mail));
    }

    // In the document now: opens the mails that matter, and goes to the first of them.
    start() {
        this.#hasStarted = true;
        this.#newest?.setOpen(true);
        const found = this.#found;
        const first = this.#find(this.session.target) ?? found.find(({mail}) => !mail.isRead) ?? found[0] ??
            this.#cards.find(({mail}) => !mail.isRead && !this.session.isAside(mail)) ??
            this.#cards.find(card => card.isOpen);
        if (first)
            this.#goTo(first);
        this.reply.start();
        this.#top.observe(this.heading.element); // until now it would pass for out of sight
        addEventListener('scroll', this.#onScroll);
    }

    dispose() {
        removeEventListener('scroll', this.#onScroll);
        this.reply.tell();
        this.#glances.forEach(glance => clearTimeout(glance));
        this.#near.disconnect();
        this.#inSight.disconnect();
        this.#foot.disconnect();
        this.#top.disconnect();
        for (const card of this.#cards)
            card.remove();
    }

    async loadGroupInfo() {
        const {isCorrespondent, groupId, folderId} = this.session;
        if (isCorrespondent)
            return;
        const group = await this.session.ask('groupInfo', {groupId, folderId});
        this.heading.showGroup(group);
        this.reply.setTopic(group.groupInfo.groupTopic);
        this.session.topic = topicOf(group.groupInfo.groupTopic);
        this.#cards.forEach(card => card.showSubject());
    }

    async applyChanges({emailChanged = [], emailAdded = [], emailRemoved = []}) {
        emailAdded.forEach(id => this.#removedIds.delete(id));
        this.#keepingPlace(() => emailRemoved.forEach(id => this.#remove(id)));
        const mails = await this.session.mails([...emailChanged, ...emailAdded]);
        this.#keepingPlace(() => this.#add(mails, true));
    }

    showFile(file) {
        this.#find(parseInt(file.fileId))?.showFile(file);
    }

    reloadPictures({emailId, cid}) {
        this.#find(emailId)?.reloadPictures(cid);
    }

    get #newest() {
        return this.#cards.findLast(({mail}) => !this.session.isAside(mail)) ?? this.#cards.at(-1);
    }

    get #found() {
        return this.#cards.filter(card => this.session.foundIds.has(card.id));
    }

    get #lacksWhatIsWanted() {
        const {target, foundIds, isCorrespondent} = this.session, [oldest] = this.#cards;
        if (target || foundIds.size)
            return target ? !this.#find(target) : !this.#found.length;
        return !isCorrespondent && oldest && !oldest.mail.isRead && this.#cards.length < MOST_UNREAD;
    }

    #find(id) {
        return this.#cards.find(card => card.id === id);
    }

    async #nextMails() {
        const {emails, hasMore} = await this.session.nextPage();
        this.#hasMore = hasMore;
        return emails;
    }

    // Mails that are there already change in their place: a frame that is moved loses its content.
    #add(mails, isLater) {
        const fresh = [];
        for (const mail of mails.filter(({emailId}) => !this.#removedIds.has(emailId))) {
            if (mail.isRead)
                this.#unseenIds.delete(mail.emailId);
            const known = this.#find(mail.emailId);
            if (known)
                known.show(mail);
            else
                fresh.push(new Card(mail, this.session, card => this.#onToggled(card)));
        }
        for (const card of fresh.sort(byAge)) {
            const next = this.#cards.findIndex(other => byAge(card, other) < 0);
            this.#list.insertBefore(card.element, this.#cards[next]?.element ?? null);
            this.#cards.splice(next < 0 ? this.#cards.length : next, 0, card);
            card.setOpen(!card.mail.isRead || card.id === this.session.target || this.session.unfoldIds.has(card.id) ||
                         (isLater && next < 0));
            if (isLater && !card.mail.isRead)
                this.#unseenIds.add(card.id);
        }
        this.#earlier.hidden = !this.#hasMore;
        this.#roundCorners();
        this.#aimAtNewest();
    }

    // That was in sight.
    #aimAtNewest() {
        const mails = this.#cards.map(card => card.mail);
        this.heading.showMails(mails, this.#unseenIds);
        this.reply.answer(mails, this.#unseenIds);
    }

    #remove(id) {
        this.#removedIds.add(id);
        const card = this.#find(id);
        if (!card)
            return;
        this.#cards.splice(this.#cards.indexOf(card), 1);
        card.remove();
        if (!this.#cards.some(other => other.isOpen))
            this.#newest?.setOpen(true);
    }

    #onToggled(card) {
        for (const observer of [this.#near, this.#inSight])
            card.isOpen ? observer.observe(card.element) : observer.unobserve(card.element);
        card.isOpen ? this.#awaited.add(card) : this.#awaited.delete(card);
        this.#roundCorners();
    }

    // A style can't ask what follows an element.
    #roundCorners() {
        this.#cards.forEach((card, index) => card.element.classList.toggle('before-open', !!this.#cards[index + 1]?.isOpen));
    }

    #forCardsOf(entries, step) {
        const elements = entries.filter(entry => entry.isIntersecting).map(entry => entry.target);
        this.#cards.filter(card => card.isOpen && elements.includes(card.element)).forEach(step);
    }

    // The field is as high as what is typed there, and covers the mails behind it.
    #lookAboveTheReply() {
        const foot = this.reply.element.offsetHeight + EDGE;
        this.#inSight?.disconnect();
        this.#inSight = new IntersectionObserver(entries => this.#markAsRead(entries), {rootMargin: `0px 0px -${foot}px 0px`});
        this.#awaited.forEach(card => this.#inSight.observe(card.element));
    }

    // Once for each opening, so that the person can mark a mail as unread and it stays so.
    #markAsRead(entries) {
        const emailIds = [];
        this.#forCardsOf(entries, card => {
            this.#inSight.unobserve(card.element);
            this.#awaited.delete(card);
            if (!card.mail.isRead)
                emailIds.push(card.id);
        });
        if (emailIds.length)
            this.#glances.push(setTimeout(() => {
                this.session.ask('markAsRead', {emailIds});
                if (emailIds.filter(id => this.#unseenIds.delete(id)).length)
                    this.#aimAtNewest();
            }, GLANCE));
    }

    // What fills the screen from this card on gets its frames now, not a picture later.
    #goTo(first) {
        const top = card => card.element.getBoundingClientRect().top;
        scrollTo(0, 0);
        for (const card of this.#cards.slice(this.#cards.indexOf(first)))
            if (card.isOpen && top(card) - top(first) < innerHeight)
                card.showBody();
        if (top(first) > innerHeight / 2)
            scrollTo(0, top(first) - ROW - 8);
        this.#lastScroll = scrollY;
    }

    #keepingPlace(change) {
        const anchor = this.#hasStarted && this.#cards.find(card => card.element.getBoundingClientRect().bottom > 0)?.element;
        const before = anchor && anchor.getBoundingClientRect().top;
        change();
        if (anchor?.isConnected)
            scrollBy(0, anchor.getBoundingClientRect().top - before);
    }

    #pageAtTheTop() {
        if (scrollY < this.#lastScroll && scrollY < ROW)
            this.#showEarlier();
        this.#lastScroll = scrollY;
    }

    async #showEarlier() {
        if (!this.#hasMore || this.#isPaging)
            return;
        this.#isPaging = true;
        const mails = await this.#nextMails();
        this.#isPaging = false;
        this.#keepingPlace(() => this.#add(mails, false));
    }
}
