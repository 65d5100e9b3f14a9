import {request} from '../common/bridge.js';
import {keywordFinder, keywordMarker} from '../common/keywords.js';

const numbers = list => (list ?? '').split(',').filter(Boolean).map(Number);

// What one address of the reading page says, and the requests in its name.
export class Session {
    #hasBegun = false;
    #hasEnded = false;

    constructor(page, values) {
        this.id = values.get('sessionId');
        this.isCorrespondent = page === 'useremail';
        this.groupId = Number(values.get('groupId'));
        this.folderId = Number(values.get('folderId'));
        this.addressIds = numbers(values.get('addressId'));
        this.person = values.has('address') && {address: values.get('address'), nickName: values.get('nickName')};
        this.me = values.get('myEmail') ?? '';
        this.target = Number(values.get('target'));
        this.unfoldIds = new Set(numbers(values.get('unfoldIds')));
        this.foundIds = values.get('keywords') ? this.unfoldIds : new Set; // by a search that still holds
        this.markKeywords = keywordMarker(values.get('keywords') ?? '');
        this.findKeywords = keywordFinder(values.get('keywords') ?? '');
    }

    // Not sent yet, or thrown away and not looked at where it lies now.
    isAside({isDraft, isThrownAway, label = []}) {
        return isDraft || (isThrownAway && !label.some(({folderId}) => folderId === this.folderId));
    }

    end() {
        this.#hasEnded = true;
    }

    // No answer arrives once the session has ended.
    ask(type, values) {
        return new Promise(answered => request(type, {sessionId: this.id, account: this.me, ...values})
                                           .then(answer => this.#hasEnded || answered(answer)));
    }

    // A page whose process has ended may be loaded again, and asks from the beginning.
    nextPage() {
        const values = {withEmails: true, isFirst: !this.#hasBegun};
        this.#hasBegun = true;
        return this.isCorrespondent ? this.ask('nextPageId', {addressIdList: this.addressIds, ...values}) :
                                      this.ask('nextPageIdForGroup', {groupId: String(this.groupId), ...values});
    }

    // Without more, a text of many megabytes comes as its beginning.
    async mails(emailIds, withWholeTexts = false) {
        return emailIds.length ? (await this.ask('emailsDetail', {emailIds, withWholeTexts})).emails : [];
    }
}
