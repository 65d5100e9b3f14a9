// The tables and the numbers in a plain text. The print page has this, too, and can't import it.

const WIDEST_TABLE = 100; // letters; more would be too small to be read
const WIDEST_SHEET = 130; // letters; a narrow pane scrolls it
const REMARK = 40; // letters that have room in a sheet's last column; the others go on in the next line
const TAB = 8; // letters
const MOST_LINES = 3000; // in which tables are looked for
const FROM_RIGHT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/; // letters
const NO_ROW = {length: Infinity, words: [], edges: new Set, gaps: 0};

const isFromRight = html => FROM_RIGHT.test(html.replace(/&\w+;/g, '').match(/\p{L}/u)?.[0]);

// In letters of different widths, what stands in a table would be read below the heading beside its own. So its lines get letters
// of one width, and whatever stands around them stays as it is.
const markTables = html => html.split(/(<\/?div[^>]*>)/).map(markTablesIn).join(''); // the closing quote stands by itself

function markTablesIn(html) {
    const lines = html.split('<br>'), rows = lines.slice(0, MOST_LINES).map(readRow);
    const isIn = (row, fewest) => row && row.length <= WIDEST_TABLE && row.gaps >= fewest;
    // Below the first sheet and an empty line, a second one may have other columns.
    const isOtherSheet = (row, first, second) => first.cells > 2 && first.cells === second?.cells && first.cells !== row.cells;
    const reach = (row, step) => {
        for (;;)
            if (isIn(rows[row + step], 1))
                row += step;
            else if (rows[row + step]?.length === 0 && isIn(rows[row + 2 * step], 2) &&
                     !isOtherSheet(rows[row], rows[row + 2 * step], rows[row + 3 * step]))
                row += 2 * step;
            else
                return row;
    };
    // A single row below a rule may share no edge with its headings.
    const isHeaded = (headings, rule, row) => isIn(headings, 2) && isIn(row, 1) && headings.gaps + row.gaps < Infinity &&
        rule.gaps === Infinity && Math.max(headings.length, row.length) < 1.1 * rule.length;
    const mark = (start, end, edges) => {
        const table = lines.slice(start, end + 1), text = table.join(' '), isWrapped = hasRemarks(edges);
        const letters = isWrapped ? edges.at(-2) + REMARK :
            Math.max(...rows.slice(start, end + 1).map(({cells, length}) => cells > 1 && edges.at(-1) || length));
        const direction = isFromRight(text) ? ' dir="rtl"' : '';
        const order = FROM_RIGHT.test(text) ? line => keepCells(line, direction) : line => line;
        lines.splice(start, table.length, ...table.map(line => setTabs(order(line), edges)));
        lines[start] = `<span class="table"${direction} style="--letters:${letters}${isWrapped ? ';white-space:pre-wrap' : ''}">${lines[start]}`;
        lines[end] += '</span>';
    };
    // A sheet of many columns, or with a remark in the last one, has rows that would be too long for any other table.
    for (let start = 0, end; start < rows.length; start = end) {
        const {cells} = rows[start];
        for (end = start + 1; cells > 2 && rows[end]?.cells === cells; ++end);
        const sheet = rows.slice(start, end), gaps = sheet.reduce((sum, row) => sum + row.gaps, 0);
        if (end - start === 1 || gaps <= sheet.length || !sheet.some(({length}) => length > WIDEST_TABLE))
            continue;
        const edges = edgesOfSheet(lines.slice(start, end));
        if (edges.length) {
            mark(start, end - 1, edges);
            rows.fill(NO_ROW, start, end);
        }
    }
    for (let row = 1, done = 0; row < rows.length; ++row) {
        const [above, here] = [rows[row - 1], rows[row]];
        // Its edges meet only where its cells are short, and many may be empty.
        const isFromSheet = here.cells > 2 && here.cells === above.cells && here.gaps + above.gaps > 2;
        const isBelow = isIn(above, 1) && isIn(here, 1) && (isFromSheet ||
            here.words.filter(edges => edges.some(edge => above.edges.has(edge))).length > 1);
        if (!isBelow && !isHeaded(rows[row - 2], above, here))
            continue;
        const start = Math.max(done, reach(row - 1, -1)), end = reach(row, 1);
        mark(start, end, edgesOfSheet(lines.slice(start, end + 1)));
        row = done = end + 1;
    }
    return lines.join('<br>');
}

// What was copied from a sheet has a single tab between its cells, which would lead to another column behind a long one.
function edgesOfSheet(lines) {
    const rows = lines.filter(line => line.includes('\t')).map(line => line.replace(/&#?\w+;/g, '-').replace(/[^\0-\u10ff]/g, '--').split('\t'));
    if (rows.some(({length}) => length !== rows[0].length))
        return [];
    const columns = 1 + Math.max(...rows.map(cells => cells.findLastIndex(Boolean))), edges = []; // whole rows have thousands of empty ones
    while (edges.length < columns)
        edges.push((edges.at(-1) ?? 0) + 2 + Math.max(...rows.map(cells => cells[edges.length].length)));
    return edges.at(-1) <= WIDEST_SHEET || hasRemarks(edges) ? edges : [];
}

const hasRemarks = edges => edges.at(-1) > WIDEST_TABLE && edges.at(-2) <= WIDEST_TABLE - REMARK;

function setTabs(line, edges) {
    let column = 0;
    return line.replace(/\t/g, tab => column < edges.length ? `<span style="tab-size:${edges[column++]}">${tab}</span>` : tab);
}

function readRow(html) {
    const text = html.slice(0, 10 * WIDEST_TABLE).replaceAll('&nbsp;', ' ').replace(/&#?\w+;/g, '-').trimEnd();
    const line = text.split('\t').reduce((line, words) => line + ' '.repeat(TAB - 1 - line.length % TAB) + '\t' + words);
    const cells = html.split('\t').length, isRule = line && !/[\p{L}\p{N}]/u.test(line);
    const find = pattern => line.length > WIDEST_TABLE && cells < 3 ? [] : [...line.matchAll(pattern)];
    const words = find(/(?<=\S)(?:[ \u00a0\t]{2,}|\t)(?=(\S+))/g).map(({0: gap, 1: word, index}) => [index + gap.length, -(index + gap.length + word.length)]);
    words.push(...find(isRule ? /[|+\u2502-\u254b\u2551-\u256c]/g : /[|│┃║]/g).map(({index}) => [index + 0.5])); // the lines between the cells
    return {length: line.length, cells, words, edges: new Set(words.flat()),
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
