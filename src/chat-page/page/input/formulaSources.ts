import { all } from '@/chat-page/page/dom';

/**
 * Shows the source of each selected formula, in place of its symbols, until the returned function is called. A browser
 * would copy each symbol as a line of its own.
 */
export function showFormulaSources(): () => void {
  const selection = getSelection();
  if (!selection?.rangeCount) return () => {};
  const { commonAncestorContainer, endContainer } = selection.getRangeAt(0);
  const undo = all(document, '[data-formula]')
    // If only symbols of one formula are selected, they are copied as they are.
    .filter((one) => selection.containsNode(one, true) && !one.contains(commonAncestorContainer))
    // While Ctrl+C is held down, a formula may still be shown as its source.
    .filter(({ childNodes }) => childNodes.length === 1)
    .map((formula) => {
      const source = document.createTextNode(formula.dataset.formula ?? '');
      const symbols = formula.firstElementChild as MathMLElement;
      const { display } = symbols.style;
      symbols.style.display = 'none';
      // The selection may begin or end inside the formula. The source has to be in the selected part.
      if (formula.contains(endContainer)) symbols.before(source);
      else symbols.after(source);
      return () => {
        source.remove();
        symbols.style.display = display;
      };
    });
  return () => {
    for (const showSymbols of undo) showSymbols();
  };
}
