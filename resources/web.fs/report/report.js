// With whom the person has exchanged how many mails, in the last week, month or year.

import {announce, command, request} from '../common/bridge.js';
import {button, el, icon} from '../common/dom.js';
import {avatar} from '../common/people.js';
import {setLocale, text} from '../common/texts.js';

const DAYS = {week: 7, month: 30, year: 365};

setLocale(new URLSearchParams(location.search).get('locale'));

const rows = el('main');
const periods = Object.keys(DAYS).map(period => button('flat', event => choose(period, event.currentTarget), text(period)));

function bar(kind, count, largest) {
    const element = el(`i.${kind}`, {hidden: count === 0});
    element.style.width = `${100 * count / largest}%`;
    return element;
}

function drawRow({email, nickName, addressId, toMeCount, fromMeCount, totalCount}, largest) {
    return button('row', () => command('openChat', {addressId}),
        el('span.person', {}, avatar({address: email, nickName}), el('bdi', {}, nickName), el('span.address', {}, email)),
        el('span.bars', {}, bar('received', toMeCount, largest), bar('sent', fromMeCount, largest)),
        el('span.number', {}, toMeCount), el('span.number', {}, fromMeCount), el('strong.number', {}, totalCount));
}

async function choose(period, chosen) {
    for (const one of periods)
        one.ariaPressed = one === chosen;
    const endTime = Math.floor(Date.now() / 1000);
    const {report} = await request('contactReport', {startTime: endTime - DAYS[period] * 24 * 3600, endTime});
    if (chosen.ariaPressed !== 'true')
        return;
    const largest = report.reduce((most, row) => Math.max(most, row.totalCount), 1);
    rows.replaceChildren(el('div', {}, report.map(row => drawRow(row, largest)),
                            report.length === 0 && el('.empty', {}, icon('empty_inbox'), text('noMail'))));
    rows.scrollTo(0, 0);
}

document.body.append(
    el('header', {}, el('h1', {}, text('report')), periods),
    el('.columns', {}, el('span', {}, text('correspondent')), el('span'),
       el('span', {}, el('i.received'), text('received')), el('span', {}, el('i.sent'), text('sent')), el('span', {}, text('total'))),
    rows);
announce('report/emailreport');
choose('month', periods[1]);
