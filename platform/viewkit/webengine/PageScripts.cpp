/*
 * Builds the JavaScript by which the program talks with its own pages; the functions here return
 * text and run nothing. The script of Calls comes first, as it makes callNative, which those of
 * Ready, Answer, BehindKeys and CountKeys use. A page's message carries a new id, and Answer takes
 * the reply to the function that waits under that id; in "editor:" pages setTimeout goes this way
 * too. Such pages also hide their body until Ready, and count F24 keys as marks, for which the
 * scripts of BehindKeys wait in a queue. All this state lives in the page.
 */
#include "platform/viewkit/webengine/PageScripts.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace Viewkit::PageScripts {
namespace {

// Makes one statement that calls the function, but does nothing in a page of a foreign scheme. The
// arguments travel as a JSON array, so callers need not escape quotes or line breaks in them, and
// the spread hands them over one by one.
QString Call(const QString& function, const QJsonArray& arguments) {
    // For "callNative.answer" with "k1" and "ok" the text ends in
    // (callNative.answer)(...["k1","ok"]); and the value of that call is the value of the whole
    // script. OfferAddress relies on this. Where the check fails, the script yields undefined.
    return "if (['fs:', 'zorvan:', 'editor:'].includes(location.protocol)) (" + function + ")(..." +
           QString::fromUtf8(QJsonDocument(arguments).toJson(QJsonDocument::Compact)) + ");";
}

// The ids of calls differ from page to page, so that a late answer finds no call of the next page. The
// engine's timers stand still in a page whose own scripts are off.
constexpr char kCalls[] = R"((secret, heldUpBy, wasWrittenIn) => {
    const tell = prompt.bind(window);
    const page = Math.random().toString(36).slice(2);
    const waiting = new Map();
    let count = 0;
    const send = (kind, text, answered) => {
        const id = page + ++count;
        if (answered)
            waiting.set(id, answered);
        tell(`${secret}${kind}:${id}`, text);
        return id;
    };
    window.callNative = (text, answered) => {
        if (window.event?.pointerType === '') { // a key has clicked
            const {left, bottom} = event.target.getBoundingClientRect();
            send('place', `${left},${bottom}`);
        }
        send('call', text, answered);
    };
    callNative.heldUpBy = heldUpBy;
    callNative.wasWrittenIn = wasWrittenIn; // when its process ended
    let tellsOfPictures = false;
    callNative.drawing = (what, letters) => {
        send('drawing', `${letters} ${what}`);
        if (tellsOfPictures)
            return;
        tellsOfPictures = true;
        // While the engine paints one picture it prepares the next and begins no third, if anything has moved.
        const dot = document.createElement('div');
        dot.style.cssText = 'position: fixed; top: 0; width: 1px; height: 1px; background: #80808003; ' +
            'pointer-events: none; will-change: transform';
        document.documentElement.append(dot);
        const tellIn = pictures => {
            dot.style.transform = `translateX(${pictures}px)`;
            if (pictures)
                return requestAnimationFrame(() => tellIn(pictures - 1));
            send('drawn', '', () => tellIn(3));
        };
        tellIn(3);
    };
    callNative.ready = () => { send('ready', location.href); };
    callNative.copyClickedImage = () => { send('copyImage', ''); };
    callNative.checkSpelling = () => { send('spelling', ''); };
    callNative.afterKeys = run => {
        const over = new AbortController;
        const goOn = () => {
            if (over.signal.aborted)
                return;
            over.abort();
            run();
        };
        // The keys go to the frame that has the focus, and to none while the page is out of sight.
        for (const place of [window, ...Array.from(window, frame => frame)])
            place.addEventListener('keydown', event => {
                if (event.key !== 'F24')
                    return;
                event.preventDefault();
                event.stopImmediatePropagation();
                goOn();
            }, {capture: true, signal: over.signal});
        send('mark', '');
        setTimeout(goOn, document.hidden ? 0 : 3000);
        return true;
    };
    callNative.showText = () => {};
    callNative.answer = (id, text) => {
        const answered = waiting.get(id);
        waiting.delete(id);
        if (answered)
            answered(text);
    };
    if (location.protocol === 'editor:') {
        // The engine would lay out a quoted mail before the page's script has seen to what takes it for ever.
        const unseen = new CSSStyleSheet;
        unseen.replaceSync('body { display: none !important }');
        document.adoptedStyleSheets = [unseen];
        callNative.showText = () => {
            document.adoptedStyleSheets = document.adoptedStyleSheets.filter(sheet => sheet !== unseen);
        };

        window.setTimeout = (run, delay) => send('timer', delay || 0, run);
        window.clearTimeout = id => { waiting.delete(id); };

        let marks = 0;
        const scripts = [];
        callNative.countKeys = met => {
            marks = Math.max(marks, met);
            while (scripts.length && scripts[0].marks <= marks) {
                try {
                    scripts.shift().run();
                } catch (error) {
                    console.error(error);
                }
            }
        };
        callNative.behindKeys = (marks, run) => {
            scripts.push({marks, run});
            callNative.countKeys(0);
        };
        window.addEventListener('keydown', event => {
            if (event.key !== 'F24')
                return;
            event.preventDefault();
            event.stopImmediatePropagation();
            callNative.countKeys(marks + 1);
        }, true);
    }
})";

// An adopted sheet is no part of the page's text, so nothing of it gets into a mail that is written there.
constexpr char kShowLook[] = R"((look, style) => {
    if (!(window.lookSheet instanceof CSSStyleSheet)) // beside those that the page adopts
        document.adoptedStyleSheets = [window.lookSheet = new CSSStyleSheet, ...document.adoptedStyleSheets];
    lookSheet.replaceSync(style);
    const mark = () => {
        document.documentElement.dataset.look = look;
        dispatchEvent(new Event('lookchange'));
    };
    if (document.documentElement) {
        // The engine draws the page's own scroll bar anew only when it makes it anew.
        lookSheet.insertRule('html { overflow: hidden !important }');
        document.documentElement.clientWidth;
        lookSheet.deleteRule(0);
        return mark();
    }
    new MutationObserver((_, observer) => {
        if (document.documentElement) {
            observer.disconnect();
            mark();
        }
    }).observe(document, {childList: true});
})";

} // namespace

// The secret stays a local value of the script and is not set on callNative, while the other two
// arguments become its fields for the page to read.
QString Calls(const QString& secret, const QStringList& heldUpBy, bool wasWrittenIn) {
    // The list is nested as one element, since the spread opens only the outer array: the script
    // gets three arguments, however many entries heldUpBy has.
    return Call(kCalls, {secret, QJsonArray::fromStringList(heldUpBy), wasWrittenIn});
}

// Needs callNative, so it must run after the script of Calls.
QString Ready() {
    // The text is shown before the message goes out, so the body is no longer hidden when the
    // program hears "ready". Outside "editor:" pages showText does nothing.
    return Call("() => { callNative.showText(); callNative.ready(); }", {});
}

// The page forgets the id before it calls the waiting function, so a second answer to the same id
// has no effect, nor has one to an unknown id or to a timer that was cleared.
QString Answer(const QString& id, const QString& text) {
    return Call("callNative.answer", {id, text});
}

// The script becomes the body of a function, so its value is lost, and an error in it goes to the
// console without stopping the scripts behind it. They run in the order they came: one whose marks
// are reached still waits for those before it. With 2 marks met, a script for 3 waits for the next
// F24, and one for 2 runs at once if the queue is empty.
QString BehindKeys(const QString& script, int marks) {
    // Only "editor:" pages have behindKeys, and this text does not go through Call, so no check of
    // the scheme guards it. The number is filled in before the script is joined on, as arg() would
    // also replace a "%1" within the script. The line break after the script keeps a line comment
    // at its end from swallowing the closing brackets.
    return QString("callNative.behindKeys(%1, () => {\n").arg(marks) + script + "\n});";
}

// The page keeps the greater of its own count and this one, then runs the scripts that are due:
// after 2 marks, 5 raises the count to 5, while 1 changes nothing. Like BehindKeys it is for
// "editor:" pages only.
QString CountKeys(int marks) {
    return QString("callNative.countKeys(%1);").arg(marks);
}

// A page without a function takeAddress yields undefined instead of an error.
QString OfferAddress(const QString& address) {
    return Call("address => window.takeAddress?.(address)", {address});
}

// May run again in the same page: the script keeps its sheet in window.lookSheet and replaces the
// rules there, so looks do not pile up. That sheet stands before the page's own adopted ones,
// which therefore win where rules weigh the same.
QString ShowLook(const PageLook& look) {
    return Call(kShowLook, {look.dark ? "dark" : "light", look.style});
}

} // namespace Viewkit::PageScripts
