import Yoga, { type Node } from 'yoga-layout';
import { SCREEN } from './screen';
import type { Box, Layout, ShadowNode } from './shadowTree';
import { textSize } from './textSize';
import { applyStyle, type Complain } from './yogaStyle';

/** Views that have their own window. */
const FULL_SCREEN = /ModalHostView$/;
const TEXTS = /^(RCTText|RCTSelectableText)$/;
const FIELDS = /TextInput(View)?$/;
/** Views with a fixed size. */
const OWN_SIZES: Record<string, { width: number; height: number }> = {
  AndroidSwitch: { width: 48, height: 32 },
  RCTSwitch: { width: 51, height: 31 },
  RCTActivityIndicatorView: { width: 20, height: 20 },
  AndroidProgressBar: { width: 20, height: 20 },
};

/** Yoga doesn't know the content of these views, and asks for their size. */
const isMeasured = ({ view }: ShadowNode) =>
  view in OWN_SIZES || TEXTS.test(view) || FIELDS.test(view);

/** A view and its node in Yoga's tree. */
interface Placed {
  yoga: Node;
  node: ShadowNode;
  children: Placed[];
  layout?: Layout;
  /** The number of the last layout that contained the view. */
  round: number;
}

export interface Scroll {
  x: number;
  y: number;
}

/** Lays out the tree with Yoga, which phones use too. Unchanged parts keep their layout. */
export function createLayout(scrolled: (tag: number) => Scroll, complain: Complain) {
  const kept = new Map<number, Placed>();
  let round = 0;
  let modalHeight: number = SCREEN.height;

  function newYoga(node: ShadowNode): Node {
    const yoga = Yoga.Node.create();
    applyStyle(yoga, node, complain);
    if (FULL_SCREEN.test(node.view)) {
      yoga.setPositionType(Yoga.POSITION_TYPE_ABSOLUTE);
      yoga.setWidth(SCREEN.width);
      yoga.setHeight(modalHeight);
    }
    if (/ScrollView$/.test(node.view)) yoga.setOverflow(Yoga.OVERFLOW_SCROLL);
    if (!isMeasured(node)) return yoga;

    const own = OWN_SIZES[node.view];
    const isText = TEXTS.test(node.view);
    yoga.setMeasureFunc((max, widthMode, height, heightMode) => {
      const limit = widthMode === Yoga.MEASURE_MODE_UNDEFINED ? 1e5 : max;
      const { fontSize = 14, lineHeight = fontSize * 1.2 } = node.props;
      const size = own ?? (isText ? textSize(node, limit) : { width: limit, height: lineHeight });
      return {
        width: widthMode === Yoga.MEASURE_MODE_EXACTLY ? max : size.width,
        height: heightMode === Yoga.MEASURE_MODE_EXACTLY ? height : size.height,
      };
    });
    return yoga;
  }

  function place(node: ShadowNode): Placed {
    const before = kept.get(node.tag);
    if (before?.node === node) return before;
    const isLeaf = isMeasured(node);
    const children = isLeaf
      ? []
      : node.children.filter(({ view }) => view !== 'RCTRawText').map(place);

    // Yoga doesn't lay out a node again if its props and children are the same.
    const isSame = before && !isLeaf && before.node.props === node.props;
    const yoga = isSame ? before.yoga : newYoga(node);
    const hasSameChildren =
      isSame &&
      children.length === before.children.length &&
      children.every((child, index) => child.yoga === before.children[index]?.yoga);
    if (!hasSameChildren) {
      removeChildren(yoga);
      children.forEach((child, index) => {
        child.yoga.getParent()?.removeChild(child.yoga);
        yoga.insertChild(child.yoga, index);
      });
    }
    if (before && !isSame) free(before);
    const placed = { yoga, node, children, round };
    kept.set(node.tag, placed);
    return placed;
  }

  function removeChildren(yoga: Node) {
    for (let last = yoga.getChildCount() - 1; last >= 0; last -= 1) {
      yoga.removeChild(yoga.getChild(last));
    }
  }

  function free({ yoga }: Placed) {
    removeChildren(yoga);
    yoga.getParent()?.removeChild(yoga);
    yoga.free();
  }

  function read(placed: Placed, left: number, top: number) {
    const { yoga, node, children } = placed;
    placed.round = round;
    const computed = yoga.getComputedLayout();
    const { width, height } = computed;
    const local: Box = { x: computed.left, y: computed.top, width, height };
    const isFull = FULL_SCREEN.test(node.view);
    const frame: Box = isFull
      ? { ...local, x: 0, y: 0 }
      : { ...local, x: left + local.x, y: top + local.y };
    placed.layout = { frame, local };
    const offset = scrolled(node.tag);
    for (const child of children) read(child, frame.x - offset.x, frame.y - offset.y);
  }

  return {
    layOut(roots: Iterable<ShadowNode>) {
      round += 1;
      for (const root of roots) {
        const placed = place(root);
        placed.yoga.setWidth(SCREEN.width);
        placed.yoga.setHeight(SCREEN.height);
        placed.yoga.calculateLayout(SCREEN.width, SCREEN.height, Yoga.DIRECTION_LTR);
        read(placed, 0, 0);
      }
      for (const [tag, gone] of kept) {
        if (gone.round === round) continue;
        free(gone);
        kept.delete(tag);
      }
    },
    setModalHeight(height: number) {
      modalHeight = height;
      for (const { node, yoga } of kept.values()) {
        if (FULL_SCREEN.test(node.view)) yoga.setHeight(height);
      }
    },
    layoutOf: (tag: number) => kept.get(tag)?.layout,
    end() {
      for (const placed of kept.values()) free(placed);
      kept.clear();
    },
  };
}
