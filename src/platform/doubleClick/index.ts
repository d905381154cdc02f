/**
 * Importing this file makes the page ignore the second click of a double click if it meets another control than the
 * first one. The first click may have opened a dialog or another page, or moved the rows of a list. The person has not
 * seen yet what is under the pointer then. A third quick click on the new control counts: somebody who removes one row
 * after another goes on clicking.
 */

const CONTROLS = 'a, button, input, textarea, [role], [tabindex]';

let previousControl: Element | null = null;
let isIgnored = false;

function judge(event: MouseEvent): void {
  // The click's number in a series of quick clicks at the same place. It is 0 if a key was pressed.
  const { detail, target } = event;
  if (event.type === 'mousedown') {
    const control = target instanceof Element ? target.closest(CONTROLS) : null;
    isIgnored = detail > 1 && control !== previousControl;
    previousControl = control;
  }
  if (!isIgnored || detail === 0) return;
  event.preventDefault();
  event.stopPropagation();
}

if (typeof document !== 'undefined') {
  for (const type of ['mousedown', 'mouseup', 'click'] as const) {
    document.addEventListener(type, judge, true);
  }
}
