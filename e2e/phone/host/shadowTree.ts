import type { Engine } from './engine';
import { type Foreign, Opaque } from './realm';

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** One version of a view. React clones it for every change. */
export class ShadowNode extends Opaque {
  children: ShadowNode[] = [];

  constructor(
    readonly tag: number,
    readonly view: string,
    readonly surface: number,
    readonly props: Foreign,
    /** React's own record of the view. Events find their component through it. */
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

/** The position and size of a view, which are known only after the layout. */
export interface Layout {
  /** Relative to the window. */
  frame: Box;
  /** Relative to its parent. */
  local: Box;
}

export interface TreeCallbacks {
  committed(root: ShadowNode): void;
  layOut(roots: Iterable<ShadowNode>): void;
  layoutOf(tag: number): Layout | undefined;
  command(node: ShadowNode, name: string, args: Foreign[]): void;
}

const NOWHERE: Box = { x: 0, y: 0, width: 0, height: 0 };
/** React's priorities, with the names that the renderer uses. */
const PRIORITIES = { Discrete: 2, Continuous: 8, Default: 32, Idle: 268435456 } as const;

export type ShadowTree = ReturnType<typeof createShadowTree>;

/** The tree of views that React builds, and the native functions that React calls for it. */
export function createShadowTree(
  { global, objectOf, toApp, enter }: Engine,
  callbacks: TreeCallbacks,
) {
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
    callbacks.committed(root);
  }
  function layoutOf({ tag }: ShadowNode): Layout | undefined {
    if (!isLaidOut) callbacks.layOut(roots.values());
    isLaidOut = true;
    return callbacks.layoutOf(tag);
  }
  const frameOf = (node: ShadowNode) => layoutOf(node)?.frame ?? NOWHERE;
  const rootOf = (surface: number) =>
    roots.get(surface) ?? new ShadowNode(surface, 'Root', surface, {}, null);

  const node = (handle: Foreign) => objectOf<ShadowNode>(handle);
  const nodesOf = (set: Foreign) =>
    Array.isArray(set) ? Array.from(set, node) : objectOf<ChildSet>(set).nodes;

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
      // React passes the children and the props, or only the props.
      second === undefined ? node(old).clone([], first) : node(old).clone(nodesOf(first), second),
    createChildSet: () => new ChildSet(),
    appendChild: (parent: Foreign, child: Foreign) => void node(parent).children.push(node(child)),
    appendChildToSet: (set: Foreign, child: Foreign) =>
      void objectOf<ChildSet>(set).nodes.push(node(child)),
    completeRoot(surface: number, set: Foreign) {
      show(rootOf(surface).clone(nodesOf(set)));
    },
    registerEventHandler(handler: Foreign) {
      dispatch = handler;
    },
    dispatchCommand: (target: Foreign, name: string, args: Foreign) =>
      callbacks.command(node(target), name, Array.from(args ?? [])),
    measure,
    measureInWindow,
    measureLayout,
    getBoundingClientRect: rectOf,
    // Only for screen readers. No test needs it.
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
  /** React Native's newer API, in which views are elements as in a browser. It returns the same data. */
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
    /**
     * Changes the props of a view without React, for an animation without the native driver. Later versions
     * of the view keep these props.
     */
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
    /** The newest version of a view, if the view is still in the tree. */
    latest: (tag: number) => places.get(tag)?.node,
    parentOf: (tag: number) => places.get(tag)?.parent,
    /** All views. Each comes before its children. */
    all: () => [...places.values()],
    /** Called when positions have changed, but not the tree. */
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
      enter(() => dispatch(target.instance, type, toApp({ target: target.tag, ...data })));
      priority = before;
    },
    install(strict: (name: string, known: Record<string, unknown>) => Foreign) {
      global.nativeFabricUIManager = strict('nativeFabricUIManager', manager);
    },
  };
}
