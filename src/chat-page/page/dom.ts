/** The nearest element that matches the selector, from the target of an event upwards. */
export function closest<Found extends HTMLElement = HTMLElement>(
  target: EventTarget | null,
  selector: string,
): Found | null {
  return target instanceof Element ? target.closest<Found>(selector) : null;
}

export function all<Found extends HTMLElement = HTMLElement>(root: ParentNode, selector: string) {
  return [...root.querySelectorAll<Found>(selector)];
}

export const rowOf = (target: EventTarget | null) => closest(target, '[data-id]');

export const rowSelector = (messageId: string) => `[data-id="${CSS.escape(messageId)}"]`;

/** Listens until the returned function is called. Chrome 80 can't end a listener with an `AbortSignal`. */
export function listen(
  target: EventTarget,
  types: readonly string[],
  listener: (event: Event) => void,
  options: AddEventListenerOptions,
): () => void {
  for (const type of types) target.addEventListener(type, listener, options);
  return () => {
    for (const type of types) target.removeEventListener(type, listener, options);
  };
}

/** Identifies a row, or a part that can be unfolded, even after it was drawn again. */
export function identityOf(node: Node | null | undefined): string | undefined {
  if (!(node instanceof HTMLElement)) return undefined;
  const { id, toolMessageId, detailKey } = node.dataset;
  return id ?? (toolMessageId ? `tool:${toolMessageId}` : detailKey);
}

/** Limits a value to a range. If `lowest` is greater than `highest`, returns `lowest`. */
export const clamp = (value: number, lowest: number, highest: number): number =>
  Math.max(lowest, Math.min(value, highest));

/** Returns nodes that are in no document. Their images load only when the nodes are inserted into one. */
export function parseNodes(html: string): ChildNode[] {
  const template = document.createElement('template');
  template.innerHTML = html;
  return [...template.content.childNodes];
}

export const parseElement = (html: string) => parseNodes(html)[0] as HTMLElement;
