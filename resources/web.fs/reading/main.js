// The reading page. It stays loaded, and takes the address of one conversation or correspondent after the other.

import {announce} from '../common/bridge.js';
import {el, icon} from '../common/dom.js';
import {setLocale} from '../common/texts.js';
import {Conversation} from './conversation.js';
import {Session} from './session.js';

const PATIENCE = 150; // milliseconds for which the former mails stay, so that the page doesn't blink

let shown; // the conversation on the screen
let coming; // the one that was asked for last

function clear(...children) {
    shown?.dispose();
    shown = undefined;
    document.body.replaceChildren(...children);
}

async function open(session) {
    const conversation = coming = new Conversation(session);
    const impatience = setTimeout(() => coming === conversation && clear(), PATIENCE);
    await conversation.load();
    clearTimeout(impatience);
    clear(conversation.element);
    shown = conversation;
    conversation.start();
}

window.takeAddress = address => {
    const [, page, query] = /^(?:zorvan:\/\/render|fs:\/\/res)\/([^?]*)\??(.*)$/.exec(address) ?? [];
    if (!['emailgroup', 'useremail', 'index2.html', 'blank.html'].includes(page))
        return false;
    coming?.session.end();
    coming = undefined;
    const values = new URLSearchParams(query);
    if (values.has('sessionId')) {
        setLocale(values.get('locale'));
        open(new Session(page, values));
    } else {
        clear(el('.empty.nothing-open', {hidden: page === 'blank.html'}, icon('empty_mail')));
    }
    announce(page === 'useremail' ? page : 'emailgroup');
    return true;
};

Object.assign(nativeBridge, {
    emailsChanged: json => coming?.applyChanges(JSON.parse(json)),
    groupInfoChanged: () => coming?.loadGroupInfo(),
    attachmentDownloaded: file => coming?.showFile(file),
    cidImageDownloaded: json => coming?.reloadPictures(JSON.parse(json).emailId),
});

takeAddress(location.href);
