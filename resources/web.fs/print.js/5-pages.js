// Where one page ends and the next begins.

const LOWEST_PAGE = 600; // pixels

const isFlexible = display => ['flex', 'grid'].includes(display);

// A box that stands in a line is never broken, but cut through where it is longer than a page, and with it a line of words or the
// picture there. Newsletters write their columns so. One that takes the whole line stays where it is as a block.
function breakColumns() {
    for (const box of all('*').filter(box => box.clientHeight > LOWEST_PAGE)) {
        const around = box.parentElement, {paddingLeft, paddingRight} = getComputedStyle(around);
        const line = around.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight);
        if (getComputedStyle(box).display === 'inline-block' && line > 0 && box.offsetWidth > line - 2)
            dress(box, {'display': 'flow-root'});
    }
}

// Nor is a flexible box or a grid ever broken, nor a column that stands in a line beside another. What they hold floats to where it
// stood, line by line, unless something else moves, is cut off or gets narrower by that.
function breakFlexible() {
    const rounded = 2, boxes = [body, ...all('*')];
    const holdsText = box => [...box.childNodes].some(node => node.nodeType === Node.TEXT_NODE && node.data.trim());
    const isColumn = box => box.clientHeight > LOWEST_PAGE && /^inline-(block|table)/.test(getComputedStyle(box).display);
    const isLong = box => box.clientHeight > LOWEST_PAGE && !holdsText(box) &&
        (isFlexible(getComputedStyle(box).display) || [...box.children].some(isColumn));
    const floats = boxes.filter(isLong).map(floatsIn).filter(Boolean), items = new Set(floats.flatMap(rules => [...rules.keys()]));
    const places = () => [...items].map(item => item.getBoundingClientRect()).flatMap(({x, y}) => [x, -x, y]);
    const changes = floats.map(rules => () => {
        const undo = [...rules].map(([box, style]) => dress(box, style));
        return () => undo.forEach(takeBack => takeBack());
    });
    changeWithoutHarm(changes, () => [...boxes.map(lossOf), ...places()], rounded);
}

// Nothing where boxes stand in another order than they are written.
function floatsIn(box) {
    const {direction, paddingLeft, paddingRight, paddingTop} = getComputedStyle(box), {left, top} = box.getBoundingClientRect();
    const [side, otherSide, way] = direction === 'rtl' ? ['right', 'left', -1] : ['left', 'right', 1];
    const width = box.clientWidth - parseFloat(paddingLeft) - parseFloat(paddingRight);
    const share = length => `${length / width * 100}%`;
    const mostAbove = 100; // what stands in the middle beside long words would begin on a page of its own
    const start = left + box.clientLeft + parseFloat(paddingLeft) + (way < 0 ? width : 0), rules = new Map;
    let before = start, above = top + box.clientTop + parseFloat(paddingTop), below = above;
    for (const item of box.children) {
        const place = item.getBoundingClientRect();
        if (!place.width)
            continue;
        const isNewLine = (place[side] - before) * way < -1;
        if (isNewLine)
            [before, above] = [start, below];
        if (place.top < above - 1)
            return;
        // Each is a little wider than it was, or a word that just fits would begin a new line. But it takes a little less room, or
        // the last of them would.
        rules.set(item, {'float': side, 'clear': isNewLine ? side : 'none', 'box-sizing': 'border-box',
                         'width': `calc(${share(place.width)} + .1px)`, 'min-width': '0', 'max-width': 'none',
                         'margin': `${Math.min(place.top - above, mostAbove)}px -.2px 0`,
                         [`margin-${side}`]: share((place[side] - before) * way)});
        before = place[otherSide];
        below = Math.max(below, place.bottom);
    }
    // By its own content, a cell would now become too narrow.
    rules.set(box, {'display': 'flow-root', 'height': 'auto', 'min-height': '0', 'box-sizing': 'border-box',
                    'min-width': box.closest('td') ? `${box.getBoundingClientRect().width}px` : '0'});
    return rules;
}

// At the end of a page, a picture that is higher than one would be cut through, and so would what stands in a flexible box. The
// picture becomes as high as the page, unless its words would be too small then. The box stays together, as do rows and cards.
function keepTogether(fit) {
    const lowestPage = LOWEST_PAGE / fit, longest = 1900 / fit;
    const pictures = all('img');
    const isWhole = (box, {display, borderTopWidth, borderTopLeftRadius}) => {
        const isRow = display === 'table-row' && box.childElementCount > 1;
        const isCard = borderTopWidth !== '0px' || borderTopLeftRadius !== '0px';
        return isFlexible(display) || isRow && box.clientHeight < lowestPage / 2 || (isRow || isCard) && box.querySelector('img');
    };
    // The engine begins no page within a cell before what stands there first, only before its row.
    const rowAround = box => {
        const row = box.closest('tr'), mostElse = 100;
        return row?.clientHeight < Math.min(lowestPage, box.clientHeight + mostElse) ? [row] : [];
    };
    const whole = all('*').filter(box => box.clientHeight < lowestPage && isWhole(box, getComputedStyle(box)))
        .flatMap(box => [box, ...rowAround(box)]);
    // Across the paper, a photo is half as high again.
    for (const picture of pictures.filter(({clientHeight}) => clientHeight > lowestPage / 1.5 && clientHeight < longest))
        dress(picture, {'max-height': 'var(--page)', 'object-fit': 'contain'});
    for (const box of whole)
        dress(box, {'break-inside': 'avoid'});
    for (const picture of pictures) { // else each stays with the next one, and two of them may be higher than a page
        let lines = picture.parentElement;
        while (getComputedStyle(lines).display.startsWith('inline'))
            lines = lines.parentElement;
        dress(lines, {'orphans': '1', 'widows': '1'});
    }
}
