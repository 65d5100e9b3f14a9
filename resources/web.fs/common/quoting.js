<!--#include common/grids.js-->
<!--#include common/margin.js-->
<!--#include common/sheets.js-->

// Some programs drop the style sheet of a quoted mail, and others follow its rules for small screens. By either, its sender could
// have them read in the person's name what the person hasn't seen. So what the sheet makes of each element here is written at the
// element itself, and the sheet goes. The page for writing has this, too, and can't import it.
const Quoting = {
    patience: 2000, // milliseconds, of which a newsletter needs a few
    mostStyle: 1e7, // in all. Pictures in the sheet may be large

    // Where it is drawn. False when that took too long: then the mail stands there without its sheet, and may show more words.
    settle(root) {
        this.keepColumns(root);
        this.forgetUnknown(root);
        const isSettled = this.writeSheets(root);
        this.giveRoom(root);
        return isSettled;
    },

    // Of what was copied from a spreadsheet into a plain mail. Elsewhere, tabs have other widths.
    keepColumns(root) {
        for (const plain of root.querySelectorAll('[style^="white-space:pre-wrap"]'))
            if (plain.innerHTML.includes('\t') && !plain.querySelector(':not(br)'))
                plain.innerHTML = markSheets(plain.innerHTML).replaceAll('<td nowrap>', '<td>'); // one may write in it
    },

    // A style that the engine doesn't know has changed nothing here, but may hide words from others, as "mso-hide" does.
    // One can hold the data of a picture, so the pattern must not have to remember each letter.
    forgetUnknown(root) {
        for (const element of root.querySelectorAll('.zorvan-mail[style], .zorvan-mail [style]')) {
            const styles = element.getAttribute('style').match(/([^";]+|"[^"\\]*(\\[^]?[^"\\]*)*("|$))+/g) ?? [];
            const known = styles.filter(style => CSS.supports(style));
            if (known.length < styles.length)
                element.setAttribute('style', known.join(';'));
        }
    },

    writeSheets(root) {
        const styles = [...root.querySelectorAll('.zorvan-mail style')];
        const time = {end: performance.now() + this.patience, isOver: () => performance.now() > time.end};
        if (!styles.length)
            return true;
        // Without the sheet, all would go on looking as by it for a moment.
        root.querySelectorAll('[style*=transition i]').forEach(element => element.style.removeProperty('transition'));
        const rules = styles.flatMap(style => this.rulesOf(style.sheet));
        const looks = this.read(root, rules, time), boxes = this.findBoxesOfFloats(root, rules, time);
        styles.forEach(style => style.remove());
        const before = looks.map(([{style}]) => [style, style.cssText]);
        let changes; // others inherit what is written at one element, so there may be more to write then
        do {
            changes = looks.flatMap(([element, look]) => {
                if (time.isOver())
                    return [];
                const computed = element.computedStyleMap();
                return [...look].filter(([name, value]) => String(computed.get(name)) !== value).map(change => [element, look, ...change]);
            });
            for (const [element, look, name, value] of changes) {
                if (time.isOver())
                    break;
                element.style.setProperty(name.replace(/^(text-decoration)-line$/, '$1'), value); // as all programs know it
                look.delete(name);
            }
        } while (changes.length && !time.isOver());
        const isSettled = !time.isOver();
        if (isSettled)
            boxes.forEach(box => box.insertAdjacentHTML('beforeend', '<span style="display: block; clear: both"></span>'));
        else
            before.forEach(([style, text]) => { style.cssText = text; }); // half of it could hide words
        return isSettled;
    },

    rulesOf: holder => [...holder.cssRules].flatMap(rule => rule.media ? Quoting.rulesOf(rule) : rule),

    // They are as high as what floats in them, by something behind it that only a sheet can make. Else white words lose their ground.
    findBoxesOfFloats: (root, rules, time) => new Set(rules.flatMap(({selectorText, style}) =>
        style.clear && selectorText.includes('::after') && !time.isOver() ? [...root.querySelectorAll(selectorText.replaceAll('::after', ':is(*)'))] : [])),

    // What the rules speak of, as it is here by all of them.
    read(root, rules, time) {
        const declared = new Map();
        for (const {selectorText, style} of rules) {
            const names = [...style].filter(name => !/^(transition|text-decoration-[^l])/.test(name));
            for (const element of time.isOver() ? [] : root.querySelectorAll(selectorText)) {
                const known = declared.get(element);
                known ? names.forEach(name => known.add(name)) : declared.set(element, new Set(names));
            }
        }
        let room = this.mostStyle;
        return [...declared].map(([element, names]) => {
            if (room <= 0)
                time.end = 0;
            const computed = element.computedStyleMap();
            const look = time.isOver() ? [] : [...names].map(name => [name, String(computed.get(name))]);
            room -= look.join().length;
            return [element, new Map(look.filter(([, value]) => !/url\("(?!https?:|data:|cid:)/i.test(value)))];
        });
    },

    // A quoted mail and each of its texts are cut off at the edges of their places. Where one reads it, words are in sight that it
    // pulls out to the left, and those that are longer than the height that its sender gives them.
    giveRoom(root) {
        for (const inner of ['.zorvan-page > *', '.zorvan-mail']) {
            const around = [...root.querySelectorAll(inner)].map(mail => mail.parentElement);
            const places = around.filter(({style}) => style.overflowY === 'hidden');
            for (const side of [this.roomAtLeft, this.roomBelow])
                places.map(side).forEach((room, i) => Object.assign(places[i].style, room)); // all are measured first
        }
    },

    roomAtLeft(place) {
        const missing = place.dir !== 'rtl' && mayPullOut(place.innerHTML) && marginOf(place);
        return missing ? {paddingLeft: `${parseFloat(place.style.paddingLeft || 0) + missing}px`} : {};
    },

    // In a narrower window, the words are longer still.
    roomBelow({scrollHeight, clientHeight}) {
        const edgeOfLetters = 5; // pixels that a last line may lack
        return scrollHeight > clientHeight + edgeOfLetters ? {minHeight: `${scrollHeight}px`, overflowY: 'auto'} : {};
    },
};
