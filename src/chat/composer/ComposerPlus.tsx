import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { giveFocusBackTo } from '@/platform/modal/focusLayers';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { useEscapeKey } from '@/ui/modal/useModalFocus';
import { themedStyles } from '@/ui/theme/themedStyles';
import { inlineMenu, keepsFocus } from './field/useConversationKeys';

export const PLUS_SIZE = 36;

interface Props {
  menuOpen: boolean;
  onToggleMenu(): void;
  disabled?: boolean;
  testID: string;
  /** The menu. */
  children: ReactNode;
}

/**
 * The plus button of a composer's card, and its menu. Tab and screen readers come to the menu right after
 * the button, although the menu is drawn above the whole toolbar. The card grows to hold the menu: on
 * Android, touches outside the card would also reach the conversation's page beneath.
 */
export function ComposerPlus({ menuOpen, onToggleMenu, disabled, testID, children }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const button = useRef<View>(null);
  useEscapeKey(menuOpen, onToggleMenu, { includeEditable: true });
  // If the focus is in the menu when the menu closes, the button gets the focus.
  useLayoutEffect(() => {
    if (menuOpen) return () => giveFocusBackTo(button.current);
  }, [menuOpen]);
  const restingTone = disabled ? 'tertiary' : 'secondary';
  return (
    <>
      <AccessibleButton
        {...keepsFocus}
        ref={button}
        accessibilityLabel={t('composer_more_actions')}
        onPress={() => onToggleMenu()}
        disabled={disabled}
        testID={testID}
        aria-expanded={menuOpen}
        hitSlop={4}
        style={({ pressed }) => [
          styles.button,
          pressed && styles.pressed,
          menuOpen && styles.selected,
        ]}
      >
        <Icon name="add" size={24} tone={menuOpen ? 'brand' : restingTone} />
      </AccessibleButton>
      {menuOpen && (
        <View {...inlineMenu} style={styles.menu}>
          {children}
        </View>
      )}
    </>
  );
}

const useStyles = themedStyles((colors) => ({
  button: {
    position: 'absolute',
    left: 0,
    bottom: 2,
    width: PLUS_SIZE,
    height: PLUS_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: PLUS_SIZE / 2,
  },
  pressed: { backgroundColor: colors.surfaceHover },
  selected: { backgroundColor: colors.brandLight },
  menu: { marginTop: 2, marginBottom: 4 },
}));
