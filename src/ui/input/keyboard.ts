import { surface } from '@/platform/surface';

/**
 * Whether the surface is used with a keyboard. If not, as on the phone surface, the hooks for shortcuts and
 * for the focus do nothing.
 */
export const hasKeyboard = surface !== 'phone' && typeof document !== 'undefined';

export function isEditable(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable || target.matches('input, select, textarea'))
  );
}
