import Yoga, { type Node } from 'yoga-layout';
import type { Foreign } from './realm';
import type { ShadowNode } from './shadowTree';

const ALIGN: Record<string, number> = {
  auto: Yoga.ALIGN_AUTO,
  'flex-start': Yoga.ALIGN_FLEX_START,
  center: Yoga.ALIGN_CENTER,
  'flex-end': Yoga.ALIGN_FLEX_END,
  stretch: Yoga.ALIGN_STRETCH,
  baseline: Yoga.ALIGN_BASELINE,
  'space-between': Yoga.ALIGN_SPACE_BETWEEN,
  'space-around': Yoga.ALIGN_SPACE_AROUND,
  'space-evenly': Yoga.ALIGN_SPACE_EVENLY,
};

type Words = [setter: keyof Node, values: Record<string, number>];

/** The values that a phone accepts, taken from its own style parser. */
const WORDS: Record<string, Words> = {
  flexDirection: [
    'setFlexDirection',
    {
      row: Yoga.FLEX_DIRECTION_ROW,
      column: Yoga.FLEX_DIRECTION_COLUMN,
      'row-reverse': Yoga.FLEX_DIRECTION_ROW_REVERSE,
      'column-reverse': Yoga.FLEX_DIRECTION_COLUMN_REVERSE,
    },
  ],
  justifyContent: [
    'setJustifyContent',
    {
      'flex-start': Yoga.JUSTIFY_FLEX_START,
      center: Yoga.JUSTIFY_CENTER,
      'flex-end': Yoga.JUSTIFY_FLEX_END,
      'space-between': Yoga.JUSTIFY_SPACE_BETWEEN,
      'space-around': Yoga.JUSTIFY_SPACE_AROUND,
      'space-evenly': Yoga.JUSTIFY_SPACE_EVENLY,
    },
  ],
  alignItems: ['setAlignItems', ALIGN],
  alignSelf: ['setAlignSelf', ALIGN],
  alignContent: ['setAlignContent', ALIGN],
  flexWrap: [
    'setFlexWrap',
    {
      nowrap: Yoga.WRAP_NO_WRAP,
      wrap: Yoga.WRAP_WRAP,
      'wrap-reverse': Yoga.WRAP_WRAP_REVERSE,
    },
  ],
  position: [
    'setPositionType',
    {
      static: Yoga.POSITION_TYPE_STATIC,
      relative: Yoga.POSITION_TYPE_RELATIVE,
      absolute: Yoga.POSITION_TYPE_ABSOLUTE,
    },
  ],
  overflow: [
    'setOverflow',
    {
      visible: Yoga.OVERFLOW_VISIBLE,
      hidden: Yoga.OVERFLOW_HIDDEN,
      scroll: Yoga.OVERFLOW_SCROLL,
    },
  ],
  display: [
    'setDisplay',
    { flex: Yoga.DISPLAY_FLEX, none: Yoga.DISPLAY_NONE, contents: Yoga.DISPLAY_CONTENTS },
  ],
  boxSizing: [
    'setBoxSizing',
    { 'border-box': Yoga.BOX_SIZING_BORDER_BOX, 'content-box': Yoga.BOX_SIZING_CONTENT_BOX },
  ],
};

/** Styles whose value is a number, a percentage or "auto". */
const SIZES: Record<string, keyof Node> = {
  flexBasis: 'setFlexBasis',
  width: 'setWidth',
  height: 'setHeight',
  minWidth: 'setMinWidth',
  minHeight: 'setMinHeight',
  maxWidth: 'setMaxWidth',
  maxHeight: 'setMaxHeight',
};
const NUMBERS: Record<string, keyof Node> = {
  flex: 'setFlex',
  flexGrow: 'setFlexGrow',
  flexShrink: 'setFlexShrink',
  aspectRatio: 'setAspectRatio',
};

const SIDES = {
  '': Yoga.EDGE_ALL,
  Horizontal: Yoga.EDGE_HORIZONTAL,
  Vertical: Yoga.EDGE_VERTICAL,
  Left: Yoga.EDGE_LEFT,
  Right: Yoga.EDGE_RIGHT,
  Top: Yoga.EDGE_TOP,
  Bottom: Yoga.EDGE_BOTTOM,
  Start: Yoga.EDGE_START,
  End: Yoga.EDGE_END,
};
/** For these styles, one setter takes the side or direction as an argument. */
const SIDED: Record<string, [keyof Node, number]> = {
  ...Object.fromEntries(
    Object.entries(SIDES).flatMap(([side, edge]) => [
      [`margin${side}`, ['setMargin', edge]],
      [`padding${side}`, ['setPadding', edge]],
      [`border${side}Width`, ['setBorder', edge]],
    ]),
  ),
  inset: ['setPosition', Yoga.EDGE_ALL],
  insetInline: ['setPosition', Yoga.EDGE_HORIZONTAL],
  insetBlock: ['setPosition', Yoga.EDGE_VERTICAL],
  left: ['setPosition', Yoga.EDGE_LEFT],
  right: ['setPosition', Yoga.EDGE_RIGHT],
  top: ['setPosition', Yoga.EDGE_TOP],
  bottom: ['setPosition', Yoga.EDGE_BOTTOM],
  start: ['setPosition', Yoga.EDGE_START],
  end: ['setPosition', Yoga.EDGE_END],
  gap: ['setGap', Yoga.GUTTER_ALL],
  rowGap: ['setGap', Yoga.GUTTER_ROW],
  columnGap: ['setGap', Yoga.GUTTER_COLUMN],
};

export type Complain = (node: ShadowNode, text: string) => void;

/** Applies all layout styles of a view to its Yoga node. Reports the styles that a phone would ignore. */
export function applyStyle(yoga: Node, node: ShadowNode, complain: Complain) {
  const set = (setter: keyof Node, ...values: unknown[]) => (yoga[setter] as Foreign)(...values);
  const unknown = (name: string, value: unknown) =>
    complain(node, `No phone knows the style "${name}: ${value}".`);

  for (const [name, value] of Object.entries<Foreign>(node.props)) {
    if (value === null || value === undefined) continue;
    const words = WORDS[name];
    const sided = SIDED[name];
    const setter = SIZES[name] ?? NUMBERS[name];
    if (words) {
      const word = words[1][value];
      if (word === undefined) unknown(name, value);
      else set(words[0], word);
    } else if (setter || sided) {
      const isNumber = typeof value === 'number' || /^-?[\d.]+$/.test(value);
      const isSize = isNumber || /^(auto|-?[\d.]+%)$/.test(value);
      if (!isSize || (name in NUMBERS && !isNumber)) unknown(name, value);
      else if (sided) set(sided[0], sided[1], isNumber ? Number(value) : value);
      else if (setter) set(setter, isNumber ? Number(value) : value);
    }
  }
}
