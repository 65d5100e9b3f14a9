// Changes to the mail's boxes, and how they are taken back.

function force(box, style) {
    for (const [name, value] of Object.entries(style))
        box.style.setProperty(name, value, 'important');
}

const ownStyles = new Map; // of the boxes that makeRoom() has changed

// Returns what takes the change back.
function dress(box, style) {
    const former = box.style.cssText;
    if (!ownStyles.has(box))
        ownStyles.set(box, former);
    force(box, style);
    return () => { box.style.cssText = former; };
}

// A picture that has come makes the boxes around it higher, and what was right for low ones is wrong then.
function undress() {
    for (const [box, style] of ownStyles)
        box.style.cssText = style;
    ownStyles.clear();
}

// Makes the changes all at once, or else one by one, and takes back what makes a value larger. The engine lays out the whole mail
// for each.
function changeWithoutHarm(changes, measure, rounded = 0) {
    const mostTries = Math.min(50, 50_000 / body.getElementsByTagName('*').length);
    let before = changes.length && measure();
    const keeps = some => {
        const undo = some.map(change => change());
        const after = measure(), isHarmless = after.every((value, i) => value <= before[i] + rounded);
        if (isHarmless)
            before = after;
        else
            undo.reverse().forEach(takeBack => takeBack());
        return isHarmless;
    };
    if (changes.length && !keeps(changes) && changes.length > 1)
        changes.slice(0, mostTries).forEach(change => keeps([change]));
}
