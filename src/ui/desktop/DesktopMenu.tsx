/*
 * Shows a floating menu in a transparent modal and moves the keyboard focus through its items. The
 * caller's `place` function positions the card, first with an estimated size and then with the
 * measured one. While the menu is mounted, listeners on the document handle keys and presses
 * beside the card, and they find the items by querying the DOM. The menu doesn't hide itself: it
 * calls `onClose`, and the caller has to unmount it.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Modal, Pressable, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme';
import { themedStyles } from '@/ui/themedStyles';
import { useLatest } from '@/ui/useLatest';
import { useEscapeKey } from '@/ui/useModalFocus';
import { desktopControlMetrics } from './desktopTokens';
import { focusRing, isLit } from './focusRing';
import { nextMenuIndex } from './menuRules';

interface Size {
  width: number;
  height: number;
}

export interface DesktopMenuItem {
  label: string;
  icon?: IconName;
  /**
   * Choosing an item calls this and not `onClose`, so the callback itself has to see to it that
   * the menu closes.
   */
  onSelect: () => void;
  destructive?: boolean;
  disabled?: boolean;
  testID?: string;
}

export interface DesktopMenuProps {
  /** Read out for the menu as a whole. */
  label: string;
  heading?: ReactNode;
  items: DesktopMenuItem[];
  /** What the menu counts as before it has been laid out. */
  estimatedSize: Size;
  /**
   * Runs on each render with the current window size, so the card follows a resized window.
   * `style` is applied after the result and can override `left` and `top`.
   */
  place: (viewport: Size, menu: Size) => { left: number; top: number };
  style?: ViewStyle;
  closesOnTab?: boolean;
  showsFocusRing?: boolean;
  onClose: () => void;
}

/**
 * The `typeof` check comes first because `instanceof HTMLElement` would throw where no such global
 * exists.
 */
const isElement = (view: unknown): view is HTMLElement =>
  typeof HTMLElement !== 'undefined' && view instanceof HTMLElement;

/**
 * The items in document order, without the disabled ones, so the focus skips those. Empty while
 * there is no card.
 */
const enabledItems = (card: unknown): HTMLElement[] =>
  isElement(card)
    ? [...card.querySelectorAll<HTMLElement>('[role=menuitem]:not([aria-disabled=true])')]
    : [];

/** The card that row menus and context menus share. It is open for as long as it is mounted. */
export function DesktopMenu({
  label,
  heading,
  items,
  estimatedSize,
  place,
  style,
  closesOnTab = false,
  showsFocusRing = false,
  onClose,
}: DesktopMenuProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const viewport = useWindowDimensions();
  const card = useRef<View>(null);
  const [size, setSize] = useState<Size | null>(null);
  // Lets the listeners below reach the current `onClose` without listing it as a dependency. If
  // the effect ran again for each new callback, it would move the focus back to the first item.
  const latestClose = useLatest(onClose);
  useEscapeKey(true, onClose, { includeEditable: true });

  useEffect(() => {
    const frame = requestAnimationFrame(() =>
      enabledItems(card.current)[0]?.focus({ preventScroll: true }),
    );
    const moveFocus = (event: KeyboardEvent) => {
      if (closesOnTab && event.key === 'Tab') {
        event.preventDefault();
        latestClose()();
        return;
      }
      // Queried again for each key, because items can become enabled or disabled while the menu is
      // open. `current` is -1 if none of them has the focus.
      const choices = enabledItems(card.current);
      const current = choices.indexOf(document.activeElement as HTMLElement);
      const next = nextMenuIndex(event.key, current, choices.length);
      // Null means that the key doesn't move the focus, so the browser keeps its default action
      // for it.
      if (next === null) return;
      event.preventDefault();
      choices[next]?.focus({ preventScroll: true });
    };
    const leave = (event: Event) => {
      const isInside =
        isElement(card.current) &&
        event.target instanceof Node &&
        card.current.contains(event.target);
      // The system's own menu stays away from ours.
      if (event.type === 'contextmenu') event.preventDefault();
      // A press inside the card must not close the menu here, or the item could be gone before its
      // own press handler runs.
      if (!isInside) latestClose()();
    };
    document.addEventListener('keydown', moveFocus);
    document.addEventListener('pointerdown', leave);
    document.addEventListener('contextmenu', leave);
    // The frame is cancelled too, so a menu that closes at once doesn't try to take the focus
    // afterwards.
    return () => {
      cancelAnimationFrame(frame);
      document.removeEventListener('keydown', moveFocus);
      document.removeEventListener('pointerdown', leave);
      document.removeEventListener('contextmenu', leave);
    };
  }, [closesOnTab, latestClose]);

  return (
    <Modal transparent animationType="none">
      <View
        ref={card}
        role="menu"
        aria-label={label}
        onLayout={({ nativeEvent }) => setSize(nativeEvent.layout)}
        style={[
          styles.card,
          { maxWidth: viewport.width - 16 },
          place(viewport, size ?? estimatedSize),
          style,
        ]}
      >
        {heading}
        {items.map((item, index) => (
          <Item key={index} {...item} ringColor={showsFocusRing ? colors.brand : 'transparent'} />
        ))}
      </View>
    </Modal>
  );
}

function Item({
  label,
  icon,
  onSelect,
  destructive,
  disabled,
  testID,
  ringColor,
}: DesktopMenuItem & { ringColor: string }) {
  const styles = useStyles();
  return (
    <Pressable
      role="menuitem"
      disabled={disabled}
      onPress={onSelect}
      testID={testID}
      style={(state) => [
        styles.item,
        isLit(state) && styles.lit,
        focusRing(state, ringColor),
        disabled && styles.disabled,
      ]}
    >
      {icon && <Icon name={icon} size={17} tone="secondary" />}
      <Text step="desktop.control" tone={destructive ? 'error' : 'primary'}>
        {label}
      </Text>
    </Pressable>
  );
}

/**
 * `card` is absolute so that the `left` and `top` from `place` take effect.
 */
const useStyles = themedStyles((colors) => ({
  card: {
    position: 'absolute',
    padding: 4,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.bg,
    borderRadius: desktopControlMetrics.radiusContainer,
    boxShadow: '0px 8px 28px rgba(0, 0, 0, 0.16)',
  },
  item: {
    minHeight: desktopControlMetrics.compactControlHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 10,
    borderRadius: desktopControlMetrics.radiusSmall,
  },
  lit: { backgroundColor: colors.surfaceHover },
  disabled: { opacity: 0.5 },
}));
