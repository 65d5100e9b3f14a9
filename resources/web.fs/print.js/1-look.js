// The print page's script: the files of this folder, joined. The page's own scripts are off. It dresses the page, fits the mail to the
// paper, and fetches what was still on the server when the page was written.

const style = new CSSStyleSheet;
style.replaceSync(`
    body { margin: 32px 40px; background: #fff; color: var(--paper_text); font: var(--font_body); overflow-wrap: break-word; }
    @media print { body { margin: 0; } }
    @page { margin: 18mm; }
    .print-subject { margin: 0 0 12px; font: var(--font_title); }
    .print-head { width: 100%; margin-bottom: 20px; padding-bottom: 12px; border-spacing: 0;
                  border-bottom: 1px solid; font: var(--font_normal); }
    .print-head th { width: 0; padding: 1px 16px 1px 0; text-align: start; vertical-align: top; white-space: nowrap; }
    /* What the program says stands above the mail, which draws nothing there, however it pulls itself upwards. */
    .print-body { display: flow-root; box-sizing: border-box; zoom: var(--zoom); clip-path: inset(0 -100vmax -1000000px);
                  --zoom: var(--fit, 1); --page: none; }
    @media print { .print-body { --page: calc(94vh / var(--zoom)); } }
    /* The engine gives the paper's width in points here. A5 that lies across is as wide as A4 upright. */
    @media print and (orientation: landscape) and (min-width: 600px) { .print-body { --zoom: var(--fit-across, 1); } }
    @media print and (max-width: 400px) { .print-body { --zoom: var(--fit-small, 1); } }
    .print-subject, .print-head, .print-body.plain, .print-body :is(pre, code, tt, kbd, samp) {
        font-variant-ligatures: none; }
    .print-body { line-height: 1.57; } /* The font's own is one height for all letters, and a mail has larger ones. */
    .print-body.designed { line-height: normal; }
    .print-meeting { margin-bottom: 20px; }
    .zorvan-page { display: flow-root; overflow: visible clip !important; } /* as in the pane */
    .zorvan-page > * { height: auto !important; }
    .print-body * { page: auto !important; } /* Text processors name theirs, and each name would begin a new page. */
    .print-body img:where(:not([background])) { max-width: 100%; }
    .print-body img[target] { height: auto !important; }
    :where(.print-body blockquote[type=cite]) { margin: 0; padding-inline-start: 12px; border-inline-start: 2px solid var(--gray5); }
    /* The words of a long exchange would have no room left. */
    .print-body ${'blockquote '.repeat(12)} { margin-inline: 0 !important; padding-inline: 0 !important; border-inline: 0 !important; }
    .print-body pre, .print-body.plain { white-space: pre-wrap; }
    .print-body.plain { unicode-bidi: plaintext; }
    .print-body.plain .table { font-family: monospace; font-size: min(1em, 650px / var(--letters) * 1.55); white-space: pre; }
    .print-body.plain .table[dir] { display: block; } /* not so the others: the line's end behind it would leave an empty line */
    .print-body.plain .table[dir] + br { display: none; }
    .print-body.plain table { margin-inline-end: auto; }
    .print-body.plain td { padding: 0; padding-inline-end: 16px; }
    .print-body.plain td:last-child { padding: 0; }
    .print-body[data-loading]::before { content: attr(data-loading); }
    .print-files { margin: -8px 0 20px; padding: 0 0 12px; border-bottom: 1px solid; font: var(--font_normal); list-style: none; }
    .print-files:empty { display: none; }
    .print-files li::before { content: ''; display: inline-block; width: 14px; height: 14px; margin-inline-end: 6px;
                              vertical-align: -2px; background: currentColor; -webkit-print-color-adjust: exact;
                              -webkit-mask: var(--mark_attachment) center / contain no-repeat; }`);
document.adoptedStyleSheets = [...document.adoptedStyleSheets, style];

const emailId = document.documentElement.dataset.emailId;
const body = document.querySelector('body > .print-body');
const meeting = document.querySelector('body > .print-meeting');
const all = selector => [...body.querySelectorAll(selector)];

for (const address of document.querySelectorAll('body > .print-head .name:not(:empty) + .address'))
    address.textContent = ` <${address.textContent}>`; // a sheet could show the brackets, but they wouldn't be copied

callNative.showText();

<!--#include common/grids.js-->
<!--#include common/tables.js-->

// What has its own colors has lines as high as in the reading pane, or boxes that were made for them would cut words off. They
// are looked for as in common/styles.js, which can't be imported here.
function markKind() {
    const isPlain = !body.querySelector(':scope > .zorvan-mail');
    body.classList.toggle('plain', isPlain);
    if (isPlain)
        body.innerHTML = keepNumbers(markTables(body.innerHTML));
    body.classList.toggle('designed', !isPlain && /[\s;"{](?:(?:-webkit-text-fill-)?color|bgcolor|background(?:-color|-image)?)\s*[:=]/i.test(body.innerHTML));
}

// A mail could put another amount on the paper than stands here, by rules for print or for another width.
function keepLook(rules = all('style').flatMap(style => [...style.sheet.cssRules])) {
    for (const rule of [...rules].filter(rule => rule instanceof CSSMediaRule)) {
        rule.media.mediaText = matchMedia(rule.media.mediaText).matches ? 'all' : 'not all';
        keepLook(rule.cssRules);
    }
}
