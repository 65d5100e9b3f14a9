// Makes elements. Texts enter as text nodes only, never as markup.

// el('button.flat.small', {title, onclick}, child, 'text'); children that are false, null or undefined are left out.
export function el(name, properties, ...children) {
    const [tag, ...classes] = name.split('.');
    const element = document.createElement(tag || 'div');
    if (classes.length)
        element.className = classes.join(' ');
    Object.assign(element, properties);
    element.append(...children.flat().filter(child => child || child === 0));
    return element;
}

// One of the look's pictures, in the colour of the text around it.
export function icon(name) {
    const element = el('span.icon');
    element.style.setProperty('--picture', `var(--${name})`);
    return element;
}

// Of a mail's document, where a picture named "body" would stand in for the member of that name.
export const member = (document, name) => Reflect.get(Document.prototype, name, document);

// For a button: the second half of a double click does nothing.
export const once = act => ({detail: clicks}) => clicks < 2 && act();

// Its click goes no further.
export function button(classes, onclick, ...children) {
    return el(`button.${classes}`, {onclick: event => (event.stopPropagation(), onclick(event))}, ...children);
}

export function iconButton(picture, title, onclick) {
    return Object.assign(button('tool', onclick, icon(picture)), {title, ariaLabel: title});
}

// A place in a page that is drawn anew only when what it shows has changed, so that a selection in it lasts.
export class Part {
    #shown;

    constructor(name, draw) {
        this.element = el(name);
        this.draw = draw;
    }

    show(...values) {
        const key = JSON.stringify(values);
        if (key !== this.#shown)
            this.element.replaceChildren(...[this.draw(...values)].flat().filter(Boolean));
        this.#shown = key;
    }
}
