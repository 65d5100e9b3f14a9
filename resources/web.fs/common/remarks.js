// Who answers between the lines of an earlier mail says so above it: "See my remarks in red."

import {textsIn} from './sight.js';

const PHRASES = [
    String.raw`below|in-?line|in line|highlighted|in (?:red|blue|green|purple|colou?r|bold|capitals|caps|the text)`,
    String.raw`(?:my|our|see) (?:answers|comments|remarks|replies|responses)|(?:answers|comments|remarks|replies|responses) (?:in|within)`,
    String.raw`unten(?:stehend\p{L}*)?|nach(?:folg|steh)end|s\.\s*u\.|in (?:rot|blau|grün|lila|fett)(?:er|em)?|in (?:farbe|großbuchstaben)|im text`,
    String.raw`(?:rot|blau|grün|gelb|farbig|farblich|fett) (?:markiert|geschrieben|ergänzt|eingefügt)`,
    String.raw`(?:meine|unsere|siehe) (?:antworten|anmerkungen|kommentare|ergänzungen)`,
    String.raw`(?:antworten|anmerkungen|kommentare|ergänzungen) (?:in|direkt|siehe|rot|blau)`,
    String.raw`ci-dessous|plus bas|en (?:rouge|bleu|vert|gras|couleur)|dans le (?:texte|corps)|(?:mes|nos) (?:réponses|commentaires|remarques)`,
    String.raw`(?:qui|più|vedi) sotto|in (?:rosso|blu|verde|grassetto)|nel testo|(?:miei|mie|nostri|nostre) (?:risposte|commenti)`,
    String.raw`abajo|debajo|en (?:rojo|azul|verde|negrita)|en el (?:texto|cuerpo)|(?:mis|nuestr[ao]s) (?:respuestas|comentarios)`,
    String.raw`abaixo|(?:a|em) (?:vermelho|azul|verde|negrito)|no texto|(?:minhas|meus) (?:respostas|comentários)`,
    String.raw`hieronder|in (?:het )?(?:rood|blauw|groen)|in de tekst|(?:mijn|onze) (?:antwoorden|opmerkingen)`,
    String.raw`nedenfor|nedenunder|nedan|(?:med|i) (?:rødt?|rött|blåt?t?|grønt?|grönt?)|i (?:teksten|texten)|(?:mine|mina) (?:svar|kommentarer)`,
    String.raw`poniżej|na (?:czerwono|niebiesko|zielono)|w (?:tekście|treści)|níže|nižšie|červeně|modře|zeleně|červenou|modrou|v textu|niže|crven(?:o|om|im)`,
    String.raw`ниже|нижче|красным|синим|зел[её]ным|червоним|синім|зеленим|в (?:тексте|теле|тексті)|παρακάτω|με κόκκινο`,
    String.raw`aşağıda\p{L}*|kırmızı\p{L}*|alább|pirossal|kékkel|mai jos|cu (?:ro[sșş]u|albastru)|punaisella|plavom`,
];
const announcement = new RegExp(String.raw`(?<!\p{L})(?:${PHRASES.join('|').replaceAll(' ', '\\s+')})(?!\p{L})|见[下红蓝]|下面|下方|红[色字]|蓝[色字]|标红`, 'iu');

const MOST_LETTERS = 20_000; // of an answer

export function announcesRemarks(body) {
    if (!body.querySelector('[data-quoted]'))
        return false;
    const texts = textsIn(body), end = texts.findIndex(text => text.parentElement.closest('[data-quoted]'));
    return announcement.test(texts.slice(0, Math.max(end, 0)).map(({data}) => data).join(' ').slice(0, MOST_LETTERS));
}
