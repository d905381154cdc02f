import type { Foreign } from './realm';
import type { ShadowNode } from './shadowTree';

const words = (text: string) => new Set(text.split(' '));

/** The values that a phone accepts for these styles. Those of the layout are in `yogaStyle.ts`. */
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

/** These styles need a number. A browser's "12px" doesn't work on a phone. */
const NUMBERS = [
  ...['fontSize', 'lineHeight', 'letterSpacing', 'opacity', 'zIndex', 'elevation'],
  ...['shadowOpacity', 'shadowRadius', 'textShadowRadius'],
];

const flat = (style: Foreign): [string, Foreign][] =>
  Array.isArray(style) ? style.flatMap(flat) : Object.entries(style ?? {});

/** The styles that a phone would ignore, as "name: value". */
export function unknownStyles({ props, instance }: ShadowNode, isNew: boolean): string[] {
  const wrongWords = Object.entries(KNOWN).filter(
    ([name, known]) => typeof props[name] === 'string' && !known.has(props[name]),
  );
  const wrongNumbers = NUMBERS.filter((name) => typeof props[name] === 'string');
  const wrong = [...wrongWords.map(([name]) => name), ...wrongNumbers].map(
    (name) => `${name}: ${props[name]}`,
  );
  // React Native drops colours that it can't read. Only the component's own props still contain them. They
  // are checked when the view is new, because they may be outdated later.
  if (!isNew) return wrong;
  const written = Object.entries<Foreign>(Object.fromEntries(flat(instance?.pendingProps?.style)));
  const lostColors = written.filter(
    ([name, value]) =>
      /color$/i.test(name) && typeof value === 'string' && (props[name] ?? null) === null,
  );
  return [...wrong, ...lostColors.map(([name, value]) => `${name}: ${value}`)];
}
