// Mails that are shown as their words, without styles: those have kept the engine busy for so long that the program had to end
// the page, or the other mails of the conversation would not have been shown.

const heldUp = callNative.heldUpBy.map(what => JSON.parse(what)); // {session, mails}

// Where it has happened twice, no mail of the conversation gets its styles, or each stranger's answer would cost its own time.
export const isTooHeavy = ({session, mail}) =>
    heldUp.some(({mails}) => mails.includes(mail)) || heldUp.filter(former => former.session === session).length > 1;

const ELEMENTS = /^(?:a|b|blockquote|br|del|div|em|font|h\d|hr|i|img|li|ol|p|pre|s|span|strike|strong|table|td|th|tr|u|ul)$/i;
const ATTRIBUTES = /^\s(?:(?:href|src|alt|dir|id|name|data-quoted)\b|class="zorvan-mail)/;
const STRUCK = /\sstyle="[^"]*line-through/; // or an amount that no longer holds would read as one that does

// `html` has been cleaned: no value holds a quotation mark or a bracket. TextAsRead.cpp does the same for what is passed on.
const withoutStyles = html => html.replace(/<style>[^<]*<\/style>/g, '').replace(/<(\/?)(\w+)([^<>]*)>/g, (_, end, name, values) => {
    const kept = (values.match(/\s[\w-]+(?:="[^"]*")?/g) ?? []).filter(value => ATTRIBUTES.test(value));
    if (STRUCK.test(values))
        kept.push(' style="text-decoration:line-through"');
    return ELEMENTS.test(name) ? `<${end}${name}${kept.join('')}>` : '';
});

// `place` tells which mail of which session the text belongs to.
export const asFarAsItCanBeDrawn = (html, place) => isTooHeavy(place) ? withoutStyles(html) : html;

// Tells the program what to blame when no picture comes from here on, and how much there is to be drawn.
export function tellDrawing(places, letters) {
    const styled = places.filter(place => !isTooHeavy(place));
    callNative.drawing(styled.length ? JSON.stringify({session: styled[0].session, mails: styled.map(({mail}) => mail)}) : '', letters);
}
