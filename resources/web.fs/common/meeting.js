// The card of a meeting or appointment.

import {command} from './bridge.js';
import {button, el, icon, once} from './dom.js';
import {destinationOf} from './links.js';
import {isSame, shortName} from './people.js';
import {linkAddresses} from './plaintext.js';
import {text} from './texts.js';

const UNLISTED = 2; // the reader, where the meeting doesn't name them as an attendee
const MANY = 100; // attendees that are shown before the person asks for all
const answerIcons = {ACCEPTED: 'icon_accepted', TENTATIVE: 'icon_tentative', DECLINED: 'icon_declined'};

const isCancelled = meeting => meeting.method.toUpperCase() === 'CANCEL';
const isProposal = meeting => meeting.method.toUpperCase() === 'COUNTER'; // of another time or place, by an attendee

const fact = (picture, ...content) => el('.fact', {}, icon(picture), el('span', {dir: 'auto'}, ...content));

// A rule, place, topic or name without end would hold the page up.
const shortened = text => text.length > 500 ? `${text.slice(0, 500)}…` : text;

// Links leave through the module, as those of mails do.
function place(address) {
    const element = fact('icon_place', shortened(address));
    linkAddresses(element);
    for (const link of element.querySelectorAll('a'))
        Object.assign(link, {target: '_blank', title: destinationOf(link.href), onclick: once(() => true)});
    return element;
}

function attendee(person, me) {
    const element = fact(answerIcons[person.response] ?? 'icon_not_answered', shortened(shortName(person, me)));
    element.classList.toggle('accepted', person.response === 'ACCEPTED');
    return Object.assign(element, {title: person.address});
}

function attendeeList(persons, me, limit = MANY) {
    const list = el('.attendees', {}, persons.slice(0, limit).map(person => attendee(person, me)));
    const showAll = () => list.replaceWith(attendeeList(persons, me, Infinity));
    if (persons.length > limit)
        list.append(Object.assign(button('link', showAll, `+${persons.length - limit}`), {title: text('everyone')}));
    return list;
}

function facts(meeting, me) {
    const time = fact('icon_time', `${meeting.startTime} – ${meeting.endTime}`);
    if (isCancelled(meeting))
        return [time];
    if (isProposal(meeting))
        return [time, meeting.address && place(meeting.address)];
    const showConflict = () => command('showConflict', {meetingId: meeting.meetingId});
    const attendees = (meeting.attendee ?? []).filter(person => person.response || person.requiredFlag !== UNLISTED);
    return [
        time,
        meeting.ruleStr && fact('icon_repeat', shortened(meeting.ruleStr)),
        meeting.address && place(meeting.address),
        meeting.organizer.address &&
            Object.assign(fact('icon_organizer', shortened(shortName(meeting.organizer, !meeting.organizer.mayBeForged && me))), {title: meeting.organizer.address}),
        attendees.length > 0 && attendeeList(attendees, me),
        meeting.hasConflict && !meeting.expired &&
            el('.conflict', {}, fact('icon_conflict', button('link', showConflict, text('conflict')))),
        meeting.others > 0 && el('.conflict', {}, fact('icon_conflict', text('otherDates', meeting.others))),
    ];
}

// A button that sends one command about the meeting.
export function meetingButton(meeting, name, label, picture) {
    return button('plain', once(() => command(name, {meetingId: meeting.meetingId})), picture && icon(picture), text(label));
}

function answerButton(meeting, result, given) {
    const answer = once(() => command('meetingresponse', {meetingId: meeting.meetingId, result}));
    return Object.assign(button('plain', answer, result === given && icon('icon_tick'), text(result)),
                         {ariaPressed: result === given});
}

// What the reader of an invitation can do.
export function invitationButtons(meeting, me) {
    if (meeting.isOneOfSeries || isProposal(meeting)) // they are about all of it, as it stands
        return [];
    if (isCancelled(meeting) && !meeting.isInCalendar) // the cancellation has taken it off
        return [];
    if (isCancelled(meeting))
        return [meetingButton(meeting, 'removeMeetingInManager', 'removeMeeting', 'icon_trash')];
    if (meeting.expired || (meeting.organizer.mayBeForged && !meeting.isInCalendar))
        return [];
    if (isSame(meeting.organizer.address, me))
        return [meetingButton(meeting, 'updateMeeting', 'update', 'icon_edit'),
                meeting.organizer.mayBeForged ? // whom a stranger has named as guests must not hear of it
                    meetingButton(meeting, 'cancelEvent', 'removeMeeting', 'icon_trash') :
                    meetingButton(meeting, 'cancelMeeting', 'cancelMeeting')];
    const given = meeting.attendee?.find(person => isSame(person.address, me))?.response;
    return Object.keys(answerIcons).map(result => answerButton(meeting, result, given));
}

export function meetingCard(meeting, me, buttons) {
    const topic = el('.topic', {}, el('span', {dir: 'auto'}, shortened(meeting.topic)),
                     isCancelled(meeting) && el('span.chip', {}, text('cancelled')),
                     isProposal(meeting) && el('span.chip', {}, text('proposed')),
                     meeting.isUpdate && el('span.chip', {}, text('updated')));
    const card = el('.meeting', {},
                    el('.day', {}, el('span.month', {}, meeting.month), meeting.day),
                    el('.facts', {}, topic, facts(meeting, me), buttons.length > 0 && el('.buttons', {}, buttons)));
    card.classList.toggle('cancelled', isCancelled(meeting));
    card.classList.toggle('past', meeting.expired || isCancelled(meeting));
    return card;
}
