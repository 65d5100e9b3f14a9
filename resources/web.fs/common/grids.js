// The engine lays out a grid several times, and one within it each time again: a dozen would take it hours. The pages for printing
// and writing have this, too, and can't import it.

// To be called before anything asks for a place or a size.
function flattenGrids(root) {
    const deepest = 3, depths = new Map;
    for (const element of /grid/i.test(root.innerHTML) ? root.querySelectorAll('*') : []) {
        const isGrid = getComputedStyle(element).display.endsWith('grid');
        const depth = (depths.get(element.parentElement) ?? 0) + isGrid;
        depths.set(element, depth);
        if (isGrid && depth > deepest)
            element.style.cssText += ';display: flex !important; flex-direction: column !important'; // each below the other
    }
}
