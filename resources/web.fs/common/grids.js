// The engine lays out a grid several times, and one within it each time again: a dozen would take it hours. The pages for printing
// and writing have this, too, and can't import it.

// To be called before anything asks for a place or a size. `most`: how often a grid that lies deep may be laid out, all together.
function flattenGrids(root, most = 50_000) {
    const shallow = 3, depths = new Map;
    let count = 0;
    for (const element of /grid/i.test(root.innerHTML) ? root.querySelectorAll('*') : []) {
        const isGrid = getComputedStyle(element).display.endsWith('grid');
        const depth = (depths.get(element.parentElement) ?? 0) + isGrid;
        depths.set(element, depth);
        if (isGrid && depth > shallow && (count += 4 ** depth) > most)
            element.style.cssText += ';display: flex !important; flex-direction: column !important'; // each below the other
    }
}
