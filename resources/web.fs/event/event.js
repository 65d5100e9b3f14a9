// One entry of the calendar, with its text and files: an appointment, or a meeting whose mail is gone.

import {announce, command, post, request} from '../common/bridge.js';
import {button, el, icon} from '../common/dom.js';
import {CLOUD_FILE, fileTile} from '../common/files.js';
import {MailFrame} from '../common/frame.js';
import {beginningOf} from '../common/longtext.js';
import {invitationButtons, meetingButton, meetingCard} from '../common/meeting.js';
import {hasOwnColors} from '../common/styles.js';
import {setLocale, text} from '../common/texts.js';

const values = new URLSearchParams(location.search);
let frame;

const tile = file => fileTile({
    name: file.fileName ?? '',
    isCloud: file.fileType === CLOUD_FILE,
    open: () => post({uri: '/zorvan/file', type: 'openFileByInfo', fileInfo: file}),
    showMenu: () => post({uri: '/zorvan/file', type: 'openFileMenuByInfo', fileInfos: [file]}),
});

const mailLink = ({emailId, subject}) => button('link', () => command('openEmail', {emailId}), icon('icon_mail'), subject);

async function show() {
    const event = await request('eventInfo', {eventId: values.get('eventId')});
    const top = scrollY;
    frame?.remove();
    if (!event.meetingId)
        return document.body.replaceChildren(el('.empty', {}, icon('empty_calendar'), text('noEvent')));
    const buttons = !event.isAppointment ? invitationButtons(event, event.reader) :
        [meetingButton(event, 'updateEvent', 'update', 'icon_edit'),
         meetingButton(event, 'cancelEvent', 'removeMeeting', 'icon_trash')];
    const html = event.content ? `<div class="zorvan-mail">${event.content}</div>` : beginningOf(event.summary);
    const body = el(hasOwnColors(html) ? '.body.paper' : '.body', {hidden: !html});
    document.body.replaceChildren(el('main', {}, meetingCard(event, '', buttons), event.relatedEmail && mailLink(event.relatedEmail),
                                     body, event.attachment && el('.tiles', {}, event.attachment.map(tile))));
    frame = new MailFrame(body, html, {owner: '', findKeywords: () => []});
    scrollTo(0, top);
}

nativeBridge.eventInfoChanged = show;
setLocale(values.get('locale'));
announce('event');
show();
