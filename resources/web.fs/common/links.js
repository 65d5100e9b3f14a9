import {el} from './dom.js';

const LONGEST_TIP = 200;

// What is told of a link, whatever its sender says: where it leads, without a name before an "@", which can look like the
// host.
export const destinationOf = address =>
    el('a', {href: address}).href.replace(/^(https?:\/\/)[^/?#]*@/, '$1').slice(0, LONGEST_TIP);
