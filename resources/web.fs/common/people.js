// Persons are {address, nickName}.

import {command} from './bridge.js';
import {button, el} from './dom.js';
import {text} from './texts.js';

export const isSame = (address, other) => address.toLowerCase() === other.toLowerCase();

export const nameOf = person => person.nickName || person.address.replace(/@[^@]*$/, '');

// The reader is "me".
export const shortName = (person, me) => me && isSame(person.address, me) ? text('me') : nameOf(person);

// The same colour as in the windows' lists.
const colorOf = letter => `var(--avatar_${(letter.codePointAt(0) ?? 0) % 6 + 1})`;

// The browser keeps a picture for as long as the page stays loaded, under the same address.
let pictures = '';
export const setPictures = count => { pictures = count; };

// A letter, which the person's picture covers if there is one.
export function avatar(person) {
    const picture = el('img', {alt: '', loading: 'lazy', onerror: () => picture.remove()});
    const letter = ([...nameOf(person)][0] ?? '').toUpperCase();
    picture.src = `avatar:///${encodeURIComponent(person.address)}?${encodeURIComponent(letter)}&${pictures}`;
    const element = el('span.avatar', {ariaHidden: true}, letter, picture);
    element.style.background = colorOf(letter);
    return element;
}

// A name that opens the person's card.
export function personButton(person, ...label) {
    const open = () => command('address', {nick: person.nickName.replaceAll('&', ''), email: person.address});
    return Object.assign(button('person', open, ...label), {title: person.address, dir: 'auto'});
}
