// Who answers between the lines of an earlier mail says so above it: "See my remarks in red."

import {textsIn} from './sight.js';

const PHRASES = [
    String.raw`below|in-?line|in (?:red|blue|green|purple|colou?r|bold|capitals|caps|the text)|(?:my|our) (?:answers|comments|remarks|replies|responses)`,
    String.raw`unten(?:stehend\p{L}*)?|s\.\s*u\.|in (?:rot|blau|grün|lila|fett)(?:er|em)?|in (?:farbe|großbuchstaben)|im text|(?:rot|blau|grün|gelb|farbig|farblich|fett) (?:markiert|geschrieben|ergänzt|eingefügt)|(?:meine|unsere) (?:antworten|anmerkungen|kommentare)`,
    String.raw`ci-dessous|plus bas|en (?:rouge|bleu|vert|gras|couleur)|dans le texte|(?:mes|nos) (?:réponses|commentaires|remarques)`,
    String.raw`(?:qui|più|vedi) sotto|in (?:rosso|blu|verde|grassetto)|nel testo|(?:miei|mie|nostri|nostre) (?:risposte|commenti)`,
    String.raw`abajo|en (?:rojo|azul|verde|negrita)|en el texto|(?:mis|nuestr[ao]s) (?:respuestas|comentarios)`,
    String.raw`abaixo|em (?:vermelho|azul|verde|negrito)|no texto|(?:minhas|meus) (?:respostas|comentários)`,
    String.raw`hieronder|in (?:het )?(?:rood|blauw|groen)|in de tekst|(?:mijn|onze) (?:antwoorden|opmerkingen)`,
    String.raw`nedenfor|nedenunder|nedan|(?:med|i) (?:rødt?|rött|blåt?t?|grønt?|grönt?)|i (?:teksten|texten)|(?:mine|mina) (?:svar|kommentarer)`,
    String.raw`poniżej|na (?:czerwono|niebiesko|zielono)|w tekście|níže|nižšie|červeně|modře|zeleně|červenou|modrou|v textu|aşağıda`,
    String.raw`ниже|нижче|красным|синим|зел[её]ным|червоним|синім|зеленим|в тексте|в тексті`,
];
const announcement = new RegExp(String.raw`(?<!\p{L})(?:${PHRASES.join('|').replaceAll(' ', '\\s+')})(?!\p{L})|见下|下面|下方|红[色字]|蓝[色字]|标红`, 'iu');

const MOST_LETTERS = 20_000; // of an answer

export function announcesRemarks(body) {
    const quote = body.querySelector('[data-quoted]');
    const isAbove = text => text.compareDocumentPosition(quote) & Node.DOCUMENT_POSITION_FOLLOWING;
    return !!quote && announcement.test(textsIn(body).filter(isAbove).map(({data}) => data).join(' ').slice(0, MOST_LETTERS));
}
