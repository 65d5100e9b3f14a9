// The tables and the numbers in a plain text. The print page has this, too, and can't import it.

const WIDEST_TABLE = 100; // letters; more would be too small to be read
const TAB = 8; // letters
const MOST_LINES = 3000; // in which tables are looked for
const MOST_CELLS = 20_000; // of all sheets in a mail; the engine needs a second to lay out that many
const SHORT_CELL = 20; // letters that stay in one line
const FROM_RIGHT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/; // letters

const isFromRight = html => FROM_RIGHT.test(html.replace(/&\w+;/g, '').match(/\p{L}/u)?.[0]);

// In letters of different widths, what stands in a table would be read below the heading beside its own. So its lines get letters
// of one width, and whatever stands around them stays as it is.
function markTables(html) {
    const room = {cells: MOST_CELLS};
    return html.split(/(<\/?div[^>]*>)/).map(part => markSheets(part, room)).join(''); // the closing quote stands by itself
}

// What was copied from a sheet has a tab between its cells, and as many in each row.
function markSheets(html, room) {
    const lines = html.split('<br>'), cells = lines.map(line => line.split('\t').length), isEmpty = line => lines[line] === '';
    let marked = '', rest = 0;
    for (let start = 0, end; start < lines.length; start = end) {
        const isRow = line => cells[line] === cells[start];
        for (end = start + 1; isRow(end) || (isEmpty(end) && isRow(end + 1)); ++end);
        const isWhole = !(cells[start - 1] > 1) && !(cells[end] > 1);
        const sheet = cells[start] > 2 && end - start > 1 && isWhole && writeSheet(lines.slice(start, end), room);
        if (!sheet)
            continue;
        if (start > rest)
            marked += markAligned(lines.slice(rest, start)) + '<br>';
        marked += sheet;
        rest = end;
    }
    return marked + markAligned(lines.slice(rest));
}

// Empty where its lines only begin further in, as those of a program do.
function writeSheet(lines, room) {
    const rows = lines.map(line => line.split('\t')), text = lines.join(' ');
    const columns = rows.reduce((most, cells) => Math.max(most, 1 + cells.findLastIndex(Boolean)), 1); // whole rows have thousands
    if (rows.every(cells => !cells[0] && cells.filter(Boolean).length < 3) || columns * rows.length > room.cells)
        return '';
    room.cells -= columns * rows.length;
    const direction = isFromRight(text) ? ' dir="rtl"' : '';
    const order = FROM_RIGHT.test(text) ? cell => keepCells(cell, direction) : cell => cell;
    const write = (cell, column) => `<td ${widthOf(cell)}>${order(cell) ||
        (column === 0 ? '&nbsp;' : '')}</td>`; // or whoever copies it would get the other headings without this corner
    return `<table${direction}>${rows.map(cells => `<tr>${cells.slice(0, columns).map(write).join('')}</tr>`).join('')}</table>`;
}

// Beside many columns, a remark would have a word in each line, and a long address would leave them no room.
const widthOf = cell => cell.length <= SHORT_CELL ? 'nowrap' :
    `style="min-width:${Math.min(16, Math.ceil(cell.length / 7))}em${/[^\s<>]{30}/.test(cell) ? ';overflow-wrap:anywhere' : ''}"`;

// In others, the words stand below each other by blanks.
function markAligned(lines) {
    const rows = lines.slice(0, MOST_LINES).map(readRow);
    const isIn = (row, fewest) => row && row.length <= WIDEST_TABLE && row.gaps >= fewest;
    const reach = (row, step) => {
        for (;;)
            if (isIn(rows[row + step], 1))
                row += step;
            else if (rows[row + step]?.length === 0 && isIn(rows[row + 2 * step], 2))
                row += 2 * step;
            else
                return row;
    };
    // A single row below a rule may share no edge with its headings.
    const isHeaded = (headings, rule, row) => isIn(headings, 2) && isIn(row, 1) && headings.gaps + row.gaps < Infinity &&
        rule.gaps === Infinity && Math.max(headings.length, row.length) < 1.1 * rule.length;
    for (let row = 1, done = 0; row < rows.length; ++row) {
        const [above, here] = [rows[row - 1], rows[row]];
        // Its edges meet only where its cells are short, and many may be empty.
        const isFromSheet = here.cells > 2 && here.cells === above.cells && here.gaps + above.gaps > 2;
        const isBelow = isIn(above, 1) && isIn(here, 1) && (isFromSheet ||
            here.words.filter(edges => edges.some(edge => above.edges.has(edge))).length > 1);
        if (!isBelow && !isHeaded(rows[row - 2], above, here))
            continue;
        const start = Math.max(done, reach(row - 1, -1)), end = reach(row, 1);
        const table = lines.slice(start, end + 1), text = table.join(' ');
        const letters = Math.max(...rows.slice(start, end + 1).map(({length}) => length));
        const direction = isFromRight(text) ? ' dir="rtl"' : '';
        const order = FROM_RIGHT.test(text) ? line => keepCells(line, direction) : line => line;
        lines.splice(start, table.length, ...table.map(order));
        lines[start] = `<span class="table"${direction} style="--letters:${letters}">${lines[start]}`;
        lines[end] += '</span>';
        row = done = end + 1;
    }
    return lines.join('<br>');
}

function readRow(html) {
    const text = html.slice(0, 10 * WIDEST_TABLE).replaceAll('&nbsp;', ' ').replace(/&#?\w+;/g, '-').trimEnd();
    const line = text.split('\t').reduce((line, words) => line + ' '.repeat(TAB - 1 - line.length % TAB) + '\t' + words);
    const isRule = line && !/[\p{L}\p{N}]/u.test(line);
    const find = pattern => line.length > WIDEST_TABLE ? [] : [...line.matchAll(pattern)];
    const words = find(/(?<=\S)(?:[ \u00a0\t]{2,}|\t)(?=(\S+))/g).map(({0: gap, 1: word, index}) => [index + gap.length, -(index + gap.length + word.length)]);
    words.push(...find(isRule ? /[|+\u2502-\u254b\u2551-\u256c]/g : /[|│┃║]/g).map(({index}) => [index + 0.5])); // the lines between the cells
    return {length: line.length, cells: html.split('\t').length, words, edges: new Set(words.flat()),
            gaps: isRule ? Infinity : words.length + (/^[ \u00a0\t]{2}/.test(line) || html.endsWith('\t'))};
}

// In the order in which they are written, whatever is in them: a row of numbers would go from the left below headings that go from
// the right. A cell in which some words do goes so, too, or "London to Paris" would be read as "Paris to London".
const keepCells = (html, direction) => html.split(/((?:[ \u00a0]|&nbsp;){2,}|[\t|│┃║])/)
    .map(cell => /[\p{L}\p{N}]/u.test(cell.replaceAll('&nbsp;', '')) ? `<bdi${FROM_RIGHT.test(cell) ? direction : ''}>${cell}</bdi>` : cell).join('');

// Below a line that is read from the right, the engine turns the numbers with which the next one begins: "3 - 5 May" would
// stand there as "5 - 3 May". In an element of its own, such a line is left alone.
function keepNumbers(html) {
    return !FROM_RIGHT.test(html) ? html :
        html.replace(/(?<=<br>)[^<]*\d[^<]*/g, line => isFromRight(line) ? line : `<bdi>${line}</bdi>`);
}
