// What stands at the top of a mail.

import {command} from '../common/bridge.js';
import {button, el, icon, iconButton} from '../common/dom.js';
import {avatar, isSame, nameOf, personButton, shortName} from '../common/people.js';
import {text} from '../common/texts.js';

const FEW = 4; // recipients that are named before the person asks for all
const LEAST = 12, MOST = 24; // letters of an address that leave a folded mail its first words

// The whole host, as "pay-example.org" ends like a friend's "example.org".
function endOf(address) {
    const room = Math.min(Math.max(address.length - address.lastIndexOf('@') + 1, LEAST), MOST);
    return address.length > room ? `…${address.slice(1 - room)}` : address;
}

// A mail's first words stand in its line, and somebody else may bear the name of whoever is thought to say them.
const originOf = ({address, mayBeAnother}, me) =>
    mayBeAnother && !isSame(address, me) && el('bdi.topic', {}, endOf(address));

// A folded mail.
export function drawLine({from, subject, summary, sentDateStr, hasFiles, hasMeeting}, {me, isCorrespondent, markKeywords}) {
    return [
        avatar(from),
        markKeywords(el('bdi.sender', {}, shortName(from, me))),
        markKeywords(el('span.summary', {}, isCorrespondent ? el('bdi.topic', {}, subject) : originOf(from, me), el('bdi', {}, summary))),
        hasMeeting && icon('mark_meeting'),
        hasFiles && icon('mark_attachment'),
        el('time', {}, sentDateStr),
    ];
}

function drawRecipients(lists, me, limit) {
    const list = (label, persons) => persons.length > 0 && el('span.list', {}, text('label', text(label)),
        persons.flatMap((person, index) => [index > 0 && ', ', personButton(person, shortName(person, me))]));
    let room = limit, hidden = 0;
    const shown = Object.entries(lists).map(([label, persons]) => {
        const few = persons.slice(0, room);
        room -= few.length;
        hidden += persons.length - few.length;
        return list(label, few);
    });
    const showAll = () => line.replaceWith(drawRecipients(lists, me, Infinity));
    const line = el('.recipients', {}, ...shown,
                    hidden > 0 && Object.assign(button('link', showAll, `+${hidden}`), {title: text('everyone')}));
    return line;
}

export const topicOf = subject => subject.replace(/^(\s*(re|aw|fwd?|wg|回复|答复|转发)\s*[:：])+/i, '').trim();

// Whoever has put hundreds of blanks into a subject wants its end to be overlooked. A flag can hold six signs that nobody sees.
export const withoutGaps = subject => subject.replace(/[\s\u2800\p{Default_Ignorable_Code_Point}]{8,}/gu, ' ');

// An open mail.
export function drawHead({emailId, from, to = [], cc = [], bcc = [], sentDateStr}, session) {
    const {me, isCorrespondent, markKeywords} = session;
    const sender = personButton(from, el('bdi.name', {}, nameOf(from) || text('unknownSender')), el('bdi.address', {}, from.address));
    return [
        avatar(from),
        markKeywords(el('.persons', {}, sender, drawRecipients({to, cc, bcc}, me, FEW))),
        el('time', {}, sentDateStr),
        el('.tools', {},
           iconButton('icon_reply_all', text('replyAll'), () => command('emailreply', {id: emailId})),
           isCorrespondent && iconButton('icon_open_window', text('openMail'), () => command('openEmail', {emailId})),
           iconButton('icon_more', text('more'), () => command('popup', {id: emailId, folderId: session.folderId}))),
    ];
}

// Among a correspondent's mails each has its own subject, which opens its conversation. In one, a later mail may have brought another
// `topic`: it stands above all, and nobody has answered that before.
export function drawSubject({emailId, groupId, subject, topic}, session) {
    const name = el('bdi', {}, withoutGaps(subject)), isOther = !topic.endsWith(topicOf(subject)) && !subject.endsWith(topic);
    return session.isCorrespondent ? button('link', () => session.ask('switchGroup', {groupId, emailId}), name) : isOther && name;
}
