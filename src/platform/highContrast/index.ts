/**
 * Props of a mark whose colour has a meaning, such as a status dot. The mark, with everything in it, keeps its colours
 * in Windows' high contrast.
 */
export const keepsColors = { dataSet: { keepsColors: 'true' } };
const COLOURED = '[data-keeps-colors]';

/** Props of a button that has a background but no border. It gets a border in Windows' high contrast. */
export const needsBorder = { dataSet: { needsBorder: 'true' } };

/** Whatever is chosen says so by one of these attributes, which screen readers need too. */
const CHOSEN =
  ':is([aria-selected=true], [aria-checked=true], [aria-pressed=true], [aria-current]:not([aria-current=false]))';
const IN_CHOSEN = `${CHOSEN} :not(${COLOURED}, ${COLOURED} *)`;

/** The box around a text field shows where the cursor is, usually by the colour of its border. */
const BOX_WITH_CURSOR = ':has(> :is(textarea, input:not([type=checkbox])):focus)';

/**
 * Windows' high contrast replaces the colours of a page by a few that the person has set, and all backgrounds by the
 * same one. These rules mark what only a background would show otherwise. They do nothing without high contrast.
 *
 * `forced-color-adjust` is off in a chosen element, because the browser would draw the page's background behind each
 * text. The focus ring is drawn inside the element, as its colour can only be seen on the highlight.
 */
const RULES = `
@media (forced-colors: active) {
  ${COLOURED}, ${CHOSEN} { forced-color-adjust: none; }
  ${CHOSEN} {
    background-color: Highlight !important;
    outline-color: HighlightText !important;
    outline-offset: -3px !important;
  }
  ${CHOSEN}, ${IN_CHOSEN} { color: HighlightText !important; }
  ${IN_CHOSEN} { background-color: transparent !important; }
  ${BOX_WITH_CURSOR} { outline: 2px solid Highlight !important; outline-offset: -2px !important; }
  [data-needs-border] { border: 1px solid !important; }
}`;

if (typeof document !== 'undefined') {
  const style = document.createElement('style');
  style.textContent = RULES;
  document.head.append(style);
}
