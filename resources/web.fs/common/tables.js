// The tables and the numbers in a plain text. The print page has this, too, and can't import it.

<!--#include common/sheets.js-->

const WIDEST_TABLE = 100; // letters; more would be too small to be read
const TAB = 8; // letters
const MOST_LINES = 3000; // in which tables are looked for

// In letters of different widths, what stands in a table would be read below the heading beside its own. So its lines get letters
// of one width, and whatever stands around them stays as it is.
function markTables(html) {
    const room = {cells: MOST_CELLS};
    return html.split(/(<\/?div[^>]*>)/).map(part => markSheets(part, room, markAligned)).join(''); // the closing quote stands by itself
}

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
        if (FROM_RIGHT.test(text))
            lines.splice(start, table.length, ...table.map(line => keepCells(line, direction)));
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

// Below a line that is read from the right, the engine turns the numbers with which the next one begins: "3 - 5 May" would
// stand there as "5 - 3 May". In an element of its own, such a line is left alone.
function keepNumbers(html) {
    return !FROM_RIGHT.test(html) ? html :
        html.replace(/(?<=<br>)[^<]*\d[^<]*/g, line => isFromRight(line) ? line : `<bdi>${line}</bdi>`);
}
