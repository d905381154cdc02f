import type { Engine } from './engine';
import { type Foreign, Opaque } from './realm';

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** One revision of one view. React clones it for every change. */
export class ShadowNode extends Opaque {
  children: ShadowNode[] = [];

  constructor(
    readonly tag: number,
    readonly view: string,
    readonly surface: number,
    readonly props: Foreign,
    /** React's own record of it, by which events find their component. */
    readonly instance: Foreign,
  ) {
    super();
  }

  clone(children: ShadowNode[], props?: Foreign): ShadowNode {
    const merged = props ? { ...this.props, ...props } : this.props;
    const node = new ShadowNode(this.tag, this.view, this.surface, merged, this.instance);
    node.children = children;
    return node;
  }
}

class ChildSet extends Opaque {
  readonly nodes: ShadowNode[] = [];
}

/** What of a view is only known once the tree is laid out. */
export interface Layout {
  /** In the window. Undefined for a view that takes no part. */
  frame: Box;
  /** In its parent. */
  local: Box;
}

export interface TreeUses {
  committed(root: ShadowNode): void;
  layOut(roots: Iterable<ShadowNode>): void;
  layoutOf(tag: number): Layout | undefined;
  command(node: ShadowNode, name: string, args: Foreign[]): void;
}

const NOWHERE: Box = { x: 0, y: 0, width: 0, height: 0 };
/** React's lanes, as the renderer names them. */
const PRIORITIES = { Discrete: 2, Continuous: 8, Default: 32, Idle: 268435456 } as const;

export type ShadowTree = ReturnType<typeof createShadowTree>;

/** The tree of views as React builds it, and the system's side of its interface. */
export function createShadowTree({ global, behind, give, enter }: Engine, uses: TreeUses) {
  const roots = new Map<number, ShadowNode>();
  let places = new Map<number, { node: ShadowNode; parent?: ShadowNode }>();
  let isLaidOut = false;
  let dispatch: Foreign;
  let priority: number = PRIORITIES.Default;

  function index(node: ShadowNode, parent?: ShadowNode) {
    places.set(node.tag, { node, parent });
    for (const child of node.children) index(child, node);
  }
  function show(root: ShadowNode) {
    roots.set(root.surface, root);
    places = new Map();
    for (const each of roots.values()) index(each);
    isLaidOut = false;
    uses.committed(root);
  }
  function layoutOf({ tag }: ShadowNode): Layout | undefined {
    if (!isLaidOut) uses.layOut(roots.values());
    isLaidOut = true;
    return uses.layoutOf(tag);
  }
  const frameOf = (node: ShadowNode) => layoutOf(node)?.frame ?? NOWHERE;
  const rootOf = (surface: number) =>
    roots.get(surface) ?? new ShadowNode(surface, 'Root', surface, {}, null);

  const node = (handle: Foreign) => behind<ShadowNode>(handle);
  const nodesOf = (set: Foreign) =>
    Array.isArray(set) ? Array.from(set, node) : behind<ChildSet>(set).nodes;

  function measure(handle: Foreign, answer: Foreign) {
    const { frame, local } = layoutOf(node(handle)) ?? { frame: NOWHERE, local: NOWHERE };
    answer(local.x, local.y, frame.width, frame.height, frame.x, frame.y);
  }
  function measureInWindow(handle: Foreign, answer: Foreign) {
    const { x, y, width, height } = frameOf(node(handle));
    answer(x, y, width, height);
  }
  function measureLayout(handle: Foreign, relative: Foreign, fail: Foreign, answer: Foreign) {
    const one = layoutOf(node(handle))?.frame;
    const other = layoutOf(node(relative))?.frame;
    if (one && other) answer(one.x - other.x, one.y - other.y, one.width, one.height);
    else fail();
  }
  function rectOf(handle: Foreign) {
    const { x, y, width, height } = frameOf(node(handle));
    return [x, y, width, height];
  }

  const manager: Record<string, unknown> = {
    unstable_getCurrentEventPriority: () => priority,
    createNode: (tag: number, view: string, surface: number, props: Foreign, instance: Foreign) =>
      new ShadowNode(tag, view, surface, { ...props }, instance),
    cloneNodeWithNewChildren: (old: Foreign, children?: Foreign) =>
      node(old).clone(children ? nodesOf(children) : []),
    cloneNodeWithNewProps: (old: Foreign, props: Foreign) =>
      node(old).clone([...node(old).children], props),
    cloneNodeWithNewChildrenAndProps: (old: Foreign, first: Foreign, second?: Foreign) =>
      // With a set of children first; without one the props come first.
      second === undefined ? node(old).clone([], first) : node(old).clone(nodesOf(first), second),
    createChildSet: () => new ChildSet(),
    appendChild: (parent: Foreign, child: Foreign) => void node(parent).children.push(node(child)),
    appendChildToSet: (set: Foreign, child: Foreign) =>
      void behind<ChildSet>(set).nodes.push(node(child)),
    completeRoot(surface: number, set: Foreign) {
      show(rootOf(surface).clone(nodesOf(set)));
    },
    registerEventHandler(handler: Foreign) {
      dispatch = handler;
    },
    dispatchCommand: (target: Foreign, name: string, args: Foreign) =>
      uses.command(node(target), name, Array.from(args ?? [])),
    measure,
    measureInWindow,
    measureLayout,
    getBoundingClientRect: rectOf,
    // For people who use a screen reader: nothing that a test looks at.
    sendAccessibilityEvent() {},
    configureNextLayoutAnimation() {},
    setIsJSResponder() {},
  };
  for (const [name, value] of Object.entries(PRIORITIES)) {
    manager[`unstable_${name}EventPriority`] = value;
  }

  const size = (handle: Foreign) => {
    const { width, height } = frameOf(node(handle));
    return [Math.round(width), Math.round(height)];
  };
  /** The same tree for the parts of the app that speak of elements. */
  const elements = {
    linkRootNode(surface: number, instance: Foreign) {
      const { children } = rootOf(surface);
      const root = new ShadowNode(surface, 'Root', surface, {}, instance);
      root.children = children;
      roots.set(surface, root);
      return root;
    },
    getParentNode(handle: Foreign) {
      if (typeof handle === 'number') return undefined;
      const child = node(handle);
      const parent = places.get(child.tag)?.parent;
      return parent ? parent.instance : child.surface;
    },
    getChildNodes: (handle: Foreign) =>
      (places.get(node(handle).tag)?.node.children ?? []).map(({ instance }) => instance),
    isConnected: (handle: Foreign) =>
      typeof handle === 'number' ? roots.has(handle) : places.has(node(handle).tag),
    getBoundingClientRect: rectOf,
    getInnerSize: size,
    getScrollSize: size,
    getScrollPosition: () => [0, 0],
    getTagName: (handle: Foreign) => `RN:${node(handle).view}`,
    measure,
    measureInWindow,
    measureLayout,
    /** Past React: an animation without the native driver. Later revisions keep what it set. */
    setNativeProps(handle: Foreign, props: Foreign) {
      const changed = node(handle);
      Object.assign(changed.props, props);
      show(rootOf(changed.surface));
    },
  };

  return {
    manager,
    elements,
    roots,
    layoutOf,
    /** The newest revision, if the view is still in the tree. */
    latest: (tag: number) => places.get(tag)?.node,
    parentOf: (tag: number) => places.get(tag)?.parent,
    /** Every view, top down. */
    all: () => [...places.values()],
    /** The positions have changed though the tree has not. */
    moved() {
      isLaidOut = false;
    },
    send(
      target: ShadowNode,
      type: string,
      data: object = {},
      kind: keyof typeof PRIORITIES = 'Default',
    ) {
      const before = priority;
      priority = PRIORITIES[kind];
      enter(() => dispatch(target.instance, type, give({ target: target.tag, ...data })));
      priority = before;
    },
    install(strict: (name: string, known: Record<string, unknown>) => Foreign) {
      global.nativeFabricUIManager = strict('nativeFabricUIManager', manager);
    },
  };
}
