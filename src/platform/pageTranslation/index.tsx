import { Children, type ReactNode } from 'react';

/**
 * Gives each of several texts an element of its own. A browser that translates the page replaces every text by an
 * element. React can change such a text only if it is alone in its parent. Otherwise, the old text would stay, and the
 * app would crash when React removes the text or inserts something before it.
 */
export const separateTexts = (children: ReactNode): ReactNode =>
  Array.isArray(children)
    ? Children.map(children, (child) =>
        typeof child === 'string' || typeof child === 'number' ? <span>{child}</span> : child,
      )
    : children;

/** To be given as the `ref` of an element that shows code or a command. The browser then doesn't translate it. */
export function leaveUntranslated(element: object | null): void {
  if (element instanceof Element) element.setAttribute('translate', 'no');
}
