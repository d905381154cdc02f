import type { Foreign } from './realm';
import type { ShadowNode } from './shadowTree';

const words = (text: string) => new Set(text.split(' '));

/** The words that a phone's own reader of styles knows. Those of the layout stand there. */
const KNOWN: Record<string, Set<string>> = {
  textAlign: words('auto start left center right justify'),
  textTransform: words('none uppercase lowercase capitalize unset'),
  textDecorationLine: words('none underline line-through strikethrough').add(
    'underline line-through',
  ),
  textAlignVertical: words('auto top bottom center'),
  fontStyle: words('normal italic oblique'),
  fontWeight: words('normal regular bold 100 200 300 400 500 600 700 800 900'),
  borderStyle: words('solid dotted dashed'),
  pointerEvents: words('auto none box-none box-only'),
};

/** A browser's "12px" is no number to a phone. */
const NUMBERS = [
  ...['fontSize', 'lineHeight', 'letterSpacing', 'opacity', 'zIndex', 'elevation'],
  ...['shadowOpacity', 'shadowRadius', 'textShadowRadius'],
];

const flat = (style: Foreign): [string, Foreign][] =>
  Array.isArray(style) ? style.flatMap(flat) : Object.entries(style ?? {});

/** The styles that a phone would leave out, as "name: value". */
export function unknownStyles({ props, instance }: ShadowNode, isNew: boolean): string[] {
  const wrongWords = Object.entries(KNOWN).filter(
    ([name, known]) => typeof props[name] === 'string' && !known.has(props[name]),
  );
  const wrongNumbers = NUMBERS.filter((name) => typeof props[name] === 'string');
  const wrong = [...wrongWords.map(([name]) => name), ...wrongNumbers].map(
    (name) => `${name}: ${props[name]}`,
  );
  // Later the component's own record may be older than the view.
  if (!isNew) return wrong;
  // A colour that React Native cannot read never gets here: only the component still has it.
  const written = Object.entries<Foreign>(Object.fromEntries(flat(instance?.pendingProps?.style)));
  const lostColors = written.filter(
    ([name, value]) =>
      /color$/i.test(name) && typeof value === 'string' && (props[name] ?? null) === null,
  );
  return [...wrong, ...lostColors.map(([name, value]) => `${name}: ${value}`)];
}
