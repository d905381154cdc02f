import { surface } from '@/platform/surface';

/** The phone has its own way back and its own focus; there the hooks for keys rest. */
export const hasKeyboard = surface !== 'phone' && typeof document !== 'undefined';

export function isEditable(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable || target.matches('input, select, textarea'))
  );
}
