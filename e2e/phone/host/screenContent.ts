import type { PhoneElement, Target } from '../phone';
import type { ShadowNode, ShadowTree } from './shadowTree';
import type { createViews } from './views';
import { isScreen, textOf, visibleNodes } from './visible';

const isText = ({ view }: ShadowNode) => view === 'RCTText';
const LONGEST_TEXT = 60;

/** What is visible on the phone's screen. */
export function createScreenContent(tree: ShadowTree, views: ReturnType<typeof createViews>) {
  const where = (isMeant: (node: ShadowNode) => boolean) =>
    [...tree.roots.values()].flatMap((root) => [...visibleNodes(root)].filter(isMeant));

  return {
    where,
    named: (target: Target) =>
      typeof target === 'string'
        ? where(({ props }) => props.testID === target)
        : where((node) => isText(node) && target.test(textOf(node))),
    element: (node: ShadowNode): PhoneElement => ({
      testID: node.props.testID,
      text: views.isField(node) ? views.textIn(node) : textOf(node),
      props: node.props,
      frame: tree.layoutOf(node)?.frame ?? { x: 0, y: 0, width: 0, height: 0 },
    }),
    screens: () => where(isScreen),
    /** The first words of all texts. */
    summary: () =>
      where(isText)
        .map((node) => textOf(node).slice(0, LONGEST_TEXT))
        .join(' | '),
  };
}
