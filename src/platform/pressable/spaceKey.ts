const CHOICES = ['radio', 'checkbox', 'tab', 'menuitem', 'menuitemradio'];

/**
 * In browsers, React Native lets the space bar press only buttons. On other controls the page would scroll,
 * although people expect the space bar to choose an option or to tick a box.
 */
function pressChoice(event: KeyboardEvent): void {
  const { key, repeat, target } = event;
  if (key !== ' ' || !(target instanceof HTMLElement) || target.matches('input, button')) return;
  if (!CHOICES.includes(target.getAttribute('role') ?? '')) return;
  event.preventDefault();
  if (!repeat) target.click();
}

if (typeof document !== 'undefined') document.addEventListener('keydown', pressChoice);
