import { isForInputMethod } from '@/model/screen/keyboardShortcut';
import { fixedColors } from '@/ui/theme/fixedColors';
import type { ThemeColors } from '@/ui/theme/theme';
import { withOpacity } from '@/ui/theme/withOpacity';

export interface DesktopComposerControl {
  colors: ThemeColors;
  variant?: 'plain' | 'neutral' | 'primary';
  disabled?: boolean;
  focused?: boolean;
  hovered?: boolean;
  pressed?: boolean;
  selected?: boolean;
}

/** The colours of a button in the desktop's composer. */
export function resolveDesktopComposerControlState(control: DesktopComposerControl) {
  const { colors, variant, focused, disabled } = control;
  const restingBorder = variant === 'neutral' ? colors.border : 'transparent';
  return {
    ...fillAndInk(control),
    frameColor: focused ? withOpacity(colors.brand, 0.09) : 'transparent',
    borderColor: focused ? colors.brand : restingBorder,
    opacity: disabled ? 0.58 : 1,
  };
}

function fillAndInk({ colors, variant, selected, pressed, ...control }: DesktopComposerControl) {
  if (control.disabled) return { backgroundColor: colors.surface, iconColor: colors.textTertiary };
  if (variant === 'primary') {
    const backgroundColor = pressed ? withOpacity(fixedColors.action, 0.85) : fixedColors.action;
    return { backgroundColor, iconColor: fixedColors.onColor };
  }
  const iconColor = selected ? colors.brand : colors.textSecondary;
  if (variant === 'neutral') return { backgroundColor: colors.surface, iconColor };
  const highlighted = selected || pressed || control.hovered;
  return { backgroundColor: highlighted ? colors.surfaceHover : 'transparent', iconColor };
}

type Key = Partial<
  Pick<
    KeyboardEvent,
    'key' | 'keyCode' | 'altKey' | 'shiftKey' | 'metaKey' | 'ctrlKey' | 'isComposing'
  >
>;

/**
 * What a key does in a composer. While Enter is held, the browser repeats "submit", and the composer must ignore the
 * repetitions: the person may have pressed Enter on a button that has disappeared since.
 */
export function resolveDesktopComposerKeyboardAction(event: Key): 'submit' | 'newline' | 'none' {
  if (event.key !== 'Enter' || event.altKey || isForInputMethod(event)) return 'none';
  if (!event.shiftKey) return 'submit';
  return event.metaKey || event.ctrlKey ? 'none' : 'newline';
}
