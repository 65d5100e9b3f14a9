import {command} from '../common/bridge.js';
import {el, iconButton, Part} from '../common/dom.js';
import {text} from '../common/texts.js';

// A conversation's subject, star, folders and count. A correspondent's mails have none.
export class Heading {
    #title = new Part('.title', group => this.#drawTitle(group));
    #facts = new Part('.facts', (labels, count) => this.#drawFacts(labels, count));
    #labels = [];
    #count = 0;

    constructor(session) {
        this.session = session;
        this.element = el('header.heading', {hidden: session.isCorrespondent}, this.#title.element, this.#facts.element);
    }

    showGroup({groupInfo: {groupTopic, isStar}, groupNum}) {
        this.#title.show({groupTopic, isStar});
        this.#count = groupNum;
        this.#facts.show(this.#labels, this.#count);
    }

    // Each folder's label stands for the newest of the mails in it.
    showMails(mails) {
        const labels = mails.flatMap(({label = [], emailId}) => label.map(one => [one.folderId, {...one, emailId}]));
        this.#labels = [...new Map(labels).values()];
        this.#facts.show(this.#labels, this.#count);
    }

    #drawTitle({groupTopic, isStar}) {
        const {groupId, folderId, markKeywords} = this.session;
        const star = iconButton(isStar ? 'star_on' : 'star_off', text(isStar ? 'unstar' : 'star'),
                                () => command('groupAddStar', {checked: !isStar, folderId, groupId}));
        star.classList.add('star');
        star.ariaPressed = isStar;
        return [markKeywords(el('h1', {dir: 'auto'}, groupTopic)), star];
    }

    #drawFacts(labels, count) {
        const chip = ({name, folderId, emailId}) => el('span.chip', {}, el('span', {}, name),
            iconButton('icon_close_small', text('leaveFolder', name), () => command('movetotrash', {emailid: emailId, folderid: folderId})));
        return [...labels.map(chip), count > 1 && el('span.count', {}, text('mails', count))];
    }
}
