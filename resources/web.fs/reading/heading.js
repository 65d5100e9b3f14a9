import {command} from '../common/bridge.js';
import {el, iconButton, Part} from '../common/dom.js';
import {breakEndlessWords} from '../common/longtext.js';
import {avatar, nameOf} from '../common/people.js';
import {text} from '../common/texts.js';
import {withoutGaps} from './head.js';

const TRASH = 4; // the type of that folder

// A conversation's subject, star, folders and count. Above a correspondent's mails stands the person.
export class Heading {
    #title = new Part('.title', group => this.#drawTitle(group));
    #facts = new Part('.facts', (labels, count) => this.#drawFacts(labels, count));
    #labels = [];
    #count = 0;

    constructor(session) {
        this.session = session;
        const {person, isCorrespondent} = session;
        this.element = person ?
            el('header.correspondent', {}, avatar(person), el('bdi.name', {}, nameOf(person)), el('bdi.address', {}, person.address)) :
            el('header.heading', {hidden: isCorrespondent}, this.#title.element, this.#facts.element);
    }

    showGroup({groupInfo: {groupTopic, isStar}, groupNum}) {
        this.#title.show({groupTopic, isStar});
        this.#count = groupNum;
        this.#facts.show(this.#labels, this.#count);
    }

    // Each folder's label stands for the newest of the mails in it, rather for one that was in sight.
    showMails(mails, unseenIds) {
        const labelsOf = some => some.flatMap(({label = [], emailId}) => label.map(one => [one.folderId, {...one, emailId}]));
        const seen = mails.filter(({emailId}) => !unseenIds.has(emailId));
        this.#labels = [...new Map([...labelsOf(mails), ...labelsOf(seen)]).values()];
        this.#facts.show(this.#labels, this.#count);
    }

    #drawTitle({groupTopic, isStar}) {
        const {groupId, folderId, markKeywords} = this.session;
        const star = iconButton(isStar ? 'star_on' : 'star_off', text(isStar ? 'unstar' : 'star'),
                                () => command('groupAddStar', {checked: !isStar, folderId, groupId}));
        star.classList.add('star');
        star.ariaPressed = isStar;
        const title = el('h1', {dir: 'auto'}, withoutGaps(groupTopic));
        breakEndlessWords(title);
        return [markKeywords(title), star];
    }

    #drawFacts(labels, count) {
        const chip = ({name, type, isLabel, folderId, emailId}) => el('span.chip', {}, el('span', {}, name),
            iconButton('icon_close_small', text(type === TRASH ? 'deleteFrom' : isLabel ? 'leaveFolder' : 'trashFrom', name),
                       () => command('movetotrash', {emailid: emailId, folderid: folderId})));
        return [...labels.map(chip), count > 1 && el('span.count', {}, text('mails', count))];
    }
}
