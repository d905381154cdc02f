import { LANGUAGES } from '../../src/model/text/language.ts';
import { surfaces } from './surfaces.mjs';

export const usage = `npm run screenshots <route> … [word] …

  /profile /chat/sess_login   routes of the demo account (its ids: local-service/demo/demoData.ts)
  ${LANGUAGES.join(' ')}   light dark          languages and themes; "all" stands for all of them
  ${surfaces.join(' ')}       surfaces
  360x640                     sizes of the window
  signed-out
  press=<test id or text>     pressed before the picture is taken
  type=<test id>:<text>       typed into this field; all steps keep their order

Several words of a kind give a picture each. Without any word: the pictures of the
README and of the guide.`;

/** Each kind of word, with a function that recognises it and the value that is used if no word is given. */
const kinds = [
  ['path', (word) => word.startsWith('/'), '/'],
  ['surface', (word) => surfaces.includes(word), 'phone'],
  ['size', (word) => /^[1-9]\d*x[1-9]\d*$/.test(word), undefined],
  ['language', (word) => LANGUAGES.includes(word), 'zh'],
  ['theme', (word) => word === 'light' || word === 'dark', 'light'],
];

const isStep = (word) => /^(press|type)=/.test(word);

/** Returns one screenshot for each combination of the words after the command. */
export function shotsOf(given) {
  const words = given.flatMap((word) => (word === 'all' ? [...LANGUAGES, 'light', 'dark'] : word));
  const unknown = words.find(
    (word) => word !== 'signed-out' && !isStep(word) && !kinds.some(([, is]) => is(word)),
  );
  if (unknown !== undefined) throw new Error(`"${unknown}" is none of these:\n\n${usage}`);

  const steps = words.filter(isStep);
  let shots = [{ signedIn: !words.includes('signed-out'), steps }];
  for (const [kind, is, otherwise] of kinds) {
    const named = [...new Set(words.filter(is))];
    const values = named.length > 0 ? named : [otherwise];
    shots = shots.flatMap((shot) => values.map((value) => ({ ...shot, [kind]: value })));
  }
  return shots.map(({ size, ...shot }) => {
    const [width, height] = size?.split('x').map(Number) ?? [];
    const pressed = steps.map((step) => step.replace(/^press=|^type=.*/, ''));
    const scene = [shot.path === '/' ? 'home' : shot.path, ...pressed, !shot.signedIn && 'out'];
    const looks = [shot.surface, size, shot.language, shot.theme];
    return { ...shot, width, height, name: `${slug(scene)}.${slug(looks)}` };
  });
}

const slug = (parts) =>
  parts
    .filter(Boolean)
    .join(' ')
    .match(/[\p{L}\p{N}_]+/gu)
    ?.join('-')
    .slice(0, 80);
