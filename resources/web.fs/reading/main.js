// The reading page. It stays loaded, and takes the address of one conversation or correspondent after the other.

import {announce, speakFor} from '../common/bridge.js';
import {el, icon} from '../common/dom.js';
import {mayHoldUpDrawing} from '../common/frame.js';
import {setPictures} from '../common/people.js';
import {setLocale} from '../common/texts.js';
import {Conversation} from './conversation.js';
import {QuickReply} from './reply.js';
import {Session} from './session.js';

const PATIENCE = 150; // milliseconds for which the former mails stay, so that the page doesn't blink
const SWEEP_AFTER = 4; // conversations

let opened = 0;
let shown; // the conversation on the screen
let coming; // the one that was asked for last

function clear(...children) {
    shown?.dispose();
    shown = undefined;
    document.body.replaceChildren(...children);
}

async function open(session) {
    shown?.reply.tell(); // the same conversation may come again, and ask for it
    const conversation = coming = new Conversation(session);
    const impatience = setTimeout(() => coming === conversation && clear(), PATIENCE);
    await conversation.load();
    clearTimeout(impatience);
    clear(conversation.element);
    speakFor(session.me);
    shown = conversation;
    conversation.start();
    // The engine doesn't feel the weight of dropped frames, and would let a hundred megabytes of them pile up.
    if (++opened % SWEEP_AFTER === 0)
        setTimeout(() => requestIdleCallback(() => window.gc?.()), PATIENCE);
}

window.takeAddress = address => {
    const [, page, query] = /^(?:zorvan:\/\/render|fs:\/\/res)\/([^?]*)\??(.*)$/.exec(address) ?? [];
    if (!['emailgroup', 'useremail', 'index2.html', 'blank.html'].includes(page))
        return false;
    const isSlow = mayHoldUpDrawing();
    coming?.session.end();
    coming = undefined;
    const values = new URLSearchParams(query);
    if (values.has('sessionId')) {
        setLocale(values.get('locale'));
        setPictures(values.get('pictures'));
        open(new Session(page, values));
    } else {
        clear(el('.empty.nothing-open', {hidden: page === 'blank.html', tabIndex: 0}, icon('empty_mail')));
    }
    announce(page === 'useremail' ? page : 'emailgroup');
    return isSlow ? 'slow' : true;
};

Object.assign(nativeBridge, {
    emailsChanged: json => coming?.applyChanges(JSON.parse(json)),
    groupInfoChanged: () => coming?.loadGroupInfo(),
    // Before the page goes.
    tellAll: () => callNative.afterKeys(async () => {
        await QuickReply.quote;
        shown?.reply.tell();
        callNative('told all');
    }),
    replyTyped: json => coming?.reply.followTyping(JSON.parse(json)),
    replyKept: () => coming?.reply.takeBack(),
    replyHandedOver: json => coming?.reply.dropHandedOver(JSON.parse(json)),
    seenFrom: folderId => coming && (coming.session.folderId = folderId),
    attachmentDownloaded: file => coming?.showFile(file),
    cidImageDownloaded: json => coming?.reloadPictures(JSON.parse(json)),
});

takeAddress(location.href);
