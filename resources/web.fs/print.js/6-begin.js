// Of some pictures, only they themselves tell how large they are.
function makeRoom() {
    const fit = body.style.getPropertyValue('--fit');
    undress();
    body.style.setProperty('--fit', 1);
    body.style.width = `${PAPER / fit}px`;
    all('.zorvan-page').filter(page => page.scrollHeight > page.clientHeight) // as in the pane
        .map(page => [page, {'min-height': `${page.scrollHeight}px`}])
        .forEach(([page, room]) => dress(page, room));
    giveRoom();
    breakColumns();
    breakFlexible();
    keepTogether(fit);
    // What has got its own width above may be too wide for small paper, or gets too little of it for its words. A box that is wider
    // than the page by its edges is so at any width, and would only get smaller letters.
    const enough = PAPER / fit, always = Math.max(0, widthAt(enough) - enough);
    let narrow = SMALL_PAPER / body.style.getPropertyValue('--fit-small');
    for (let more = 0, missing; narrow < enough && (missing = widthAt(narrow) - narrow) > always + 1; more += 60)
        narrow = Math.min(narrow + missing + more, enough);
    body.style.setProperty('--fit-small', SMALL_PAPER / narrow);
    body.style.width = '';
    body.style.setProperty('--fit', fit);
}

function prepare() {
    markKind();
    keepLook();
    flattenGrids(body, 0); // paper takes longer
    fitPaper();
    keepShape(all('img'));
}

function fetchMissing() {
    if (body.dataset.loading)
        callNative(`cmd=email_content&email_id=${emailId}`, html => {
            if (!html)
                return;
            delete body.dataset.loading;
            body.innerHTML = html;
            prepare();
        });
    if (meeting)
        callNative(`cmd=email_calendar&email_id=${emailId}`, html => { meeting.innerHTML = html; });
    for (const picture of all('img[src^="cid:"]')) {
        const askAgain = () => { picture.src = picture.getAttribute('src'); };
        if (!picture.complete) // the answer that is on its way may be older than the part
            picture.addEventListener('error', askAgain, {once: true});
        else if (!picture.naturalWidth)
            askAgain();
    }
}

<!--#include common/marked.js-->

let lastPicture;
body.addEventListener('load', ({target}) => {
    keepShape([target]);
    if (document.readyState !== 'complete')
        return;
    clearTimeout(lastPicture); // hundreds may come at once
    lastPicture = setTimeout(makeRoom, 50);
}, true);
addEventListener('load', makeRoom);
addEventListener('copy', () => holdBackUnseen(body, getSelection(), mayPullOut(body.innerHTML)));
onMarked(document, window, selection => markSeen(body, selection, mayPullOut(body.innerHTML)));
prepare();
fetchMissing();
