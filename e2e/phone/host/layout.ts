import Yoga, { type Node } from 'yoga-layout';
import type { Foreign } from './realm';
import { SCREEN } from './screen';
import type { Box, Layout, ShadowNode } from './shadowTree';
import { textSize } from './textSize';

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

/** The words that a phone knows, as its own reader of styles lists them. */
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

/** Each a number, a percentage or "auto". */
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
/** Sizes that one setter takes for a side or a direction. */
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

/** Views with a window of their own. */
const FULL_SCREEN = /ModalHostView$/;
const TEXTS = /^(RCTText|RCTSelectableText)$/;
const FIELDS = /TextInput(View)?$/;
/** Those that know their size themselves. */
const OWN_SIZES: Record<string, { width: number; height: number }> = {
  AndroidSwitch: { width: 48, height: 32 },
  RCTSwitch: { width: 51, height: 31 },
  RCTActivityIndicatorView: { width: 20, height: 20 },
  AndroidProgressBar: { width: 20, height: 20 },
};

type Complain = (node: ShadowNode, text: string) => void;

/** Gives every style of a view to its Yoga node, and names what a phone would leave out. */
function applyStyle(yoga: Node, node: ShadowNode, complain: Complain) {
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

interface Placed {
  yoga: Node;
  node: ShadowNode;
  children: Placed[];
}

function place(node: ShadowNode, complain: Complain): Placed {
  const yoga = Yoga.Node.create();
  applyStyle(yoga, node, complain);
  if (FULL_SCREEN.test(node.view)) {
    yoga.setPositionType(Yoga.POSITION_TYPE_ABSOLUTE);
    yoga.setWidth(SCREEN.width);
    yoga.setHeight(SCREEN.height);
  }
  if (/ScrollView$/.test(node.view)) yoga.setOverflow(Yoga.OVERFLOW_SCROLL);

  const own = OWN_SIZES[node.view];
  const isText = TEXTS.test(node.view);
  if (own || isText || FIELDS.test(node.view)) {
    yoga.setMeasureFunc((max, widthMode, height, heightMode) => {
      const limit = widthMode === Yoga.MEASURE_MODE_UNDEFINED ? 1e5 : max;
      const { fontSize = 14, lineHeight = fontSize * 1.2 } = node.props;
      const size = own ?? (isText ? textSize(node, limit) : { width: limit, height: lineHeight });
      return {
        width: widthMode === Yoga.MEASURE_MODE_EXACTLY ? max : size.width,
        height: heightMode === Yoga.MEASURE_MODE_EXACTLY ? height : size.height,
      };
    });
    return { yoga, node, children: [] };
  }
  const children = node.children
    .filter(({ view }) => view !== 'RCTRawText')
    .map((child) => place(child, complain));
  children.forEach((child, index) => {
    yoga.insertChild(child.yoga, index);
  });
  return { yoga, node, children };
}

/** Lays a tree out with the engine that phones use. */
export function layOut(
  root: ShadowNode,
  scrolled: (tag: number) => { x: number; y: number },
  complain: Complain,
): Map<number, Layout> {
  const layouts = new Map<number, Layout>();
  const placed = place(root, complain);
  placed.yoga.setWidth(SCREEN.width);
  placed.yoga.setHeight(SCREEN.height);
  placed.yoga.calculateLayout(SCREEN.width, SCREEN.height, Yoga.DIRECTION_LTR);

  function read({ yoga, node, children }: Placed, left: number, top: number) {
    const computed = yoga.getComputedLayout();
    const { width, height } = computed;
    const local: Box = { x: computed.left, y: computed.top, width, height };
    const isFull = FULL_SCREEN.test(node.view);
    const frame: Box = isFull
      ? { ...local, x: 0, y: 0 }
      : { ...local, x: left + local.x, y: top + local.y };
    layouts.set(node.tag, { frame, local });
    const offset = scrolled(node.tag);
    for (const child of children) read(child, frame.x - offset.x, frame.y - offset.y);
  }
  read(placed, 0, 0);
  placed.yoga.freeRecursive();
  return layouts;
}
