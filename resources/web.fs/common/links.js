import {el} from './dom.js';

const LONGEST_TIP = 200;
const LONGEST_HOST = 80; // whose end says whose it is

// What is told of a link, whatever its sender says: where it leads, without a name before an "@", which can look like the
// host.
export const destinationOf = address =>
    el('a', {href: address}).href
        .replace(/^(https?:\/\/)(?:[^/?#]*@)?([^/?#]*)/, (all, start, host) => start + (host.length > LONGEST_HOST ? `…${host.slice(-LONGEST_HOST)}` : host))
        .slice(0, LONGEST_TIP);
