/**
 * Makes what is shown equal to what was drawn afresh and leaves in place whatever is the same, so
 * that a selection, a finger, a picture or an animation on it goes on undisturbed. An element of
 * another class is another thing, and is replaced.
 */
export function morph(shown: Element, fresh: Element): void {
  for (const { name } of [...shown.attributes]) {
    if (!fresh.hasAttribute(name)) shown.removeAttribute(name);
  }
  for (const { name, value } of fresh.attributes) {
    if (shown.getAttribute(name) !== value) shown.setAttribute(name, value);
  }
  morphChildren(shown, shown.firstChild, [...fresh.childNodes]);
}

/** The same for a parent's children from `first` on. Gives the nodes that stand for the fresh ones. */
export function morphChildren(parent: Element, first: ChildNode | null, fresh: ChildNode[]) {
  let next = first;
  const take = () => {
    const old = next;
    next = old?.nextSibling ?? null;
    return old;
  };
  const nodes = fresh.map((node) => {
    const old = take();
    return old ? morphNode(old, node) : parent.appendChild(node);
  });
  while (next) take()?.remove();
  return nodes;
}

function morphNode(old: ChildNode, node: ChildNode): ChildNode {
  if (old.isEqualNode(node)) return old;
  if (old instanceof Text && node instanceof Text && node.data.startsWith(old.data)) {
    old.appendData(node.data.slice(old.length));
    return old;
  }
  if (old instanceof Element && node instanceof Element && sameKind(old, node)) {
    morph(old, node);
    return old;
  }
  old.replaceWith(node);
  return node;
}

const sameKind = (a: Element, b: Element): boolean =>
  a.tagName === b.tagName && a.getAttribute('class') === b.getAttribute('class');
