// Which colours a word stands on, and whether one sees it there.

const LEAST_DIFFERENCE = 30; // of 255

const CLEAR = 'rgba(0, 0, 0, 0)';
const COLORS = /rgba?\([^)]*\)/g;
const NOT_ONLY_GRADIENTS = /(?<!gradient)\(|current|\bin\b/i; // but a picture, or colours that aren't named
const MOST_COLORS = 100; // of a ground
const OUTLINE = /rgba?\([^)]*\)(?=( -?\d(\.\d+)?px){2} 1?\d(\.\d+)?px)/g; // a shadow that makes words readable: it is near and sharp

const EYE = [0.3, 0.59, 0.11]; // how much of red, green and blue it sees

// As in "rgba(0, 0, 0, 0.5)". On an unknown ground, only what covers it is known.
function mix(color, ground) {
    const [red, green, blue, cover = 1] = color.match(/[\d.]+/g)?.map(Number) ?? [0, 0, 0, 0];
    return cover === 1 ? [red, green, blue] : ground && [red, green, blue].map((value, i) => value * cover + ground[i] * (1 - cover));
}

const contrast = (one, other) => Math.hypot(...EYE.map((share, i) => Math.sqrt(share) * (one[i] - other[i])));
const differ = (one, other) => contrast(one, other) >= LEAST_DIFFERENCE;

// The first lie on any of the others. Answers nothing where some of what shows isn't known.
function lay(colors, grounds = [undefined]) {
    const mixed = colors.flatMap(color => grounds.map(ground => mix(color, ground)));
    return mixed.every(Boolean) ? mixed : undefined;
}

const isLostOn = (grounds, ink, opacity = 1) => grounds?.every(ground => contrast(mix(ink, ground), ground) * opacity < LEAST_DIFFERENCE);

// As a line below the words.
const isPart = ({backgroundRepeat, backgroundSize, backgroundPosition}) => backgroundRepeat !== 'repeat' &&
    (/px|(?<![\d.])\d?\d(\.\d+)?%/.test(backgroundSize) || /\d\d(\.\d+)?px/.test(backgroundPosition));

// All colours that an element may show behind its words.
function groundsOf(style, around) {
    const {backgroundColor, backgroundImage} = style, grounds = backgroundColor === CLEAR ? around : lay([backgroundColor], around);
    const colors = backgroundImage.match(COLORS) ?? [], isMany = colors.length * (grounds?.length ?? 1) > MOST_COLORS;
    const colorsWords = style.backgroundClip === 'text' && !colors.every(color => isLostOn(grounds, color));
    if (isMany || colorsWords || NOT_ONLY_GRADIENTS.test(backgroundImage.replace(COLORS, '')))
        return undefined;
    return backgroundImage === 'none' || isPart(style) ? grounds : lay(colors, grounds);
}
