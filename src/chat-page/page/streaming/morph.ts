import { identityOf } from '@/chat-page/page/dom';

/**
 * Changes the shown element until it equals the fresh one. Nodes that are equal in both stay in the
 * document, so that a selection, a touch, a picture or an animation there is not disturbed.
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

/**
 * Like `morph`, for the children of an element from `first` on. Returns the nodes that are now in the
 * document in place of the fresh ones.
 */
export function morphChildren(parent: Element, first: ChildNode | null, fresh: ChildNode[]) {
  let next = first;
  const take = () => {
    const old = next;
    next = old?.nextSibling ?? null;
    return old;
  };
  const nodes = fresh.map((node, index) => {
    const [wanted, offered] = [identityOf(node), identityOf(next)];
    if (wanted !== offered) {
      if (wanted && isAmong(wanted, next)) while (identityOf(next) !== wanted) take()?.remove();
      else if (offered && fresh.slice(index).some((later) => identityOf(later) === offered))
        return parent.insertBefore(node, next);
    }
    const old = take();
    return old ? morphNode(old, node) : parent.appendChild(node);
  });
  while (next) take()?.remove();
  return nodes;
}

function isAmong(identity: string, first: ChildNode | null): boolean {
  let node = first;
  while (node && identityOf(node) !== identity) node = node.nextSibling;
  return !!node;
}

function morphNode(old: ChildNode, node: ChildNode): ChildNode {
  if (old.isEqualNode(node)) return old;
  if (old instanceof Text && node instanceof Text) {
    let same = 0;
    while (same < old.length && old.data[same] === node.data[same]) same++;
    old.replaceData(same, old.length - same, node.data.slice(same));
    return old;
  }
  if (old instanceof Element && node instanceof Element && sameKind(old, node)) {
    morph(old, node);
    return old;
  }
  old.replaceWith(node);
  return node;
}

/**
 * Whether one element can be changed into the other, and needn't be replaced. An element without an
 * identity must also have the same class, unless it is a part of a fold: a tool that joins a group keeps
 * its elements, although their classes change.
 */
const sameKind = (a: Element, b: Element): boolean =>
  a.tagName === b.tagName &&
  identityOf(a) === identityOf(b) &&
  (a.getAttribute('class') === b.getAttribute('class') ||
    identityOf(a) !== undefined ||
    a.parentElement?.tagName === 'DETAILS');

/** Puts elements of removed blocks into a fresh block that shows the same messages. */
export function reuseElements(fresh: Element, removed: Element[]): void {
  const known = new Map<string | undefined, Element>();
  for (const block of removed) {
    for (const element of block.querySelectorAll('[data-id], details')) {
      known.set(identityOf(element), element);
    }
  }
  const visit = (parent: Element) => {
    for (const child of [...parent.children]) {
      const own = identityOf(child);
      const old = own === undefined ? undefined : known.get(own);
      if (old) {
        morph(old, child);
        child.replaceWith(old);
      } else visit(child);
    }
  };
  if (known.size > 0) visit(fresh);
}
