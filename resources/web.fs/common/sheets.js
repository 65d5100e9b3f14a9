// What was copied from a spreadsheet into a plain text is shown and quoted as a table. The pages for writing and printing have this,
// too, and can't import it.

const MOST_CELLS = 20_000; // of all sheets in a mail; the engine needs a second to lay out that many
const SHORT_CELL = 20; // letters that stay in one line
const FROM_RIGHT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/; // letters

const isFromRight = html => FROM_RIGHT.test(html.replace(/&\w+;/g, '').match(/\p{L}/u)?.[0]);

// There, cells have a tab between them, and each row has as many. Some programs cut off those at the end of a line: below headings
// without a gap, a row may have fewer, or only its name.
function markSheets(html, room = {cells: MOST_CELLS}, markRest = lines => lines.join('<br>')) {
    const lines = html.split('<br>'), cells = lines.map(line => line.split('\t').length), isEmpty = line => lines[line] === '';
    let marked = '', rest = 0;
    for (let start = 0, end; start < lines.length; start = end) {
        const isRow = line => cells[line] === cells[start];
        const isHeaded = !/\t(\t|$)/.test(lines[start]);
        const isCut = line => isHeaded && cells[line] > 1 && cells[line] < cells[start] && !lines[line].startsWith('\t');
        const isName = line => isHeaded && cells[line] === 1 && lines[line].length <= SHORT_CELL;
        const isBelow = line => isRow(line) || isCut(line);
        for (end = start + 1; isBelow(end) || ((isEmpty(end) || isName(end)) && isBelow(end + 1)); ++end);
        const isWhole = !(cells[start - 1] > 1) && !(cells[end] > 1);
        const sheet = cells[start] > 2 && end - start > 1 && isWhole && writeSheet(lines.slice(start, end), room);
        if (!sheet)
            continue;
        if (start > rest)
            marked += markRest(lines.slice(rest, start)) + '<br>';
        marked += sheet;
        rest = end;
    }
    return marked + markRest(lines.slice(rest));
}

// Empty where its lines only begin further in, as those of a program do.
function writeSheet(rowsOfText, room) {
    const rows = rowsOfText.map(row => row.split('\t')), text = rowsOfText.join(' ');
    const columns = rows.reduce((most, cells) => Math.max(most, 1 + cells.findLastIndex(Boolean)), 1); // whole rows have thousands
    if (rows.every(cells => !cells[0] && cells.filter(Boolean).length < 3) || columns * rows.length > room.cells)
        return '';
    room.cells -= columns * rows.length;
    const direction = isFromRight(text) ? ' dir="rtl"' : '';
    const order = FROM_RIGHT.test(text) ? cell => keepCells(cell, direction) : cell => cell;
    const write = (cell, column) => `<td ${widthOf(cell)}>${order(cell) ||
        (column === 0 ? '&nbsp;' : '')}</td>`; // or whoever copies it would get the other headings without this corner
    const writeRow = cells => Array.from({length: columns}, (_, column) => write(cells[column] ?? '', column)).join('');
    const lines = rows.map(cells => `<tr valign="top">${writeRow(cells)}</tr>`);
    return `<table cellspacing="0" cellpadding="4"${direction}>${lines.join('')}</table>`;
}

// Beside many columns, a remark would have a word in each line, and a long address would leave them no room.
const widthOf = cell => cell.length <= SHORT_CELL ? 'nowrap' :
    `style="min-width:${Math.min(16, Math.ceil(cell.length / 7))}em${/[^\s<>]{30}/.test(cell) ? ';overflow-wrap:anywhere' : ''}"`;

// In the order in which they are written, whatever is in them: a row of numbers would go from the left below headings that go from
// the right. A cell in which some words do goes so, too, or "London to Paris" would be read as "Paris to London".
const keepCells = (html, direction) => html.split(/((?:[ \u00a0]|&nbsp;){2,}|[\t|│┃║])/)
    .map(cell => /[\p{L}\p{N}]/u.test(cell.replaceAll('&nbsp;', '')) ? `<bdi${FROM_RIGHT.test(cell) ? direction : ''}>${cell}</bdi>` : cell).join('');
