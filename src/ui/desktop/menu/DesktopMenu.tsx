import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Pressable, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { isForInputMethod } from '@/model/screen/keyboardShortcut';
import { Modal } from '@/platform/modal';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { focusRing, isLit } from '@/ui/desktop/focusRing';
import { Icon, type IconName } from '@/ui/Icon';
import { isEditable } from '@/ui/input/keyboard';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useLatest } from '@/ui/useLatest';
import { nextMenuIndex } from './menuRules';

interface Size {
  width: number;
  height: number;
}

export interface DesktopMenuItem {
  label: string;
  icon?: IconName;
  onSelect: () => void;
  destructive?: boolean;
  disabled?: boolean;
  testID?: string;
}

export interface DesktopMenuCardProps {
  /** Read out for the menu as a whole. */
  label: string;
  /** The rows have the role "menuitem" or "menuitemradio"; a search field may stand among them. */
  children: ReactNode;
  /** What the menu counts as before it has been laid out. */
  estimatedSize: Size;
  place: (viewport: Size, menu: Size) => { left: number; top: number };
  style?: ViewStyle;
  closesOnTab?: boolean;
  /** With the press outside that asked for it, if it was one. */
  onClose: (press?: MouseEvent) => void;
  testID?: string;
}

export interface DesktopMenuProps extends Omit<DesktopMenuCardProps, 'children'> {
  heading?: ReactNode;
  items: DesktopMenuItem[];
  showsFocusRing?: boolean;
}

const isElement = (view: unknown): view is HTMLElement =>
  typeof HTMLElement !== 'undefined' && view instanceof HTMLElement;

const enabledItems = (card: unknown): HTMLElement[] =>
  isElement(card)
    ? [...card.querySelectorAll<HTMLElement>('[role^=menuitem]:not([aria-disabled=true])')]
    : [];

/** A menu of plain commands. */
export function DesktopMenu({ heading, items, showsFocusRing, ...card }: DesktopMenuProps) {
  const { colors } = useTheme();
  return (
    <DesktopMenuCard {...card}>
      {heading}
      {items.map((item, index) => (
        <Item key={index} {...item} ringColor={showsFocusRing ? colors.brand : 'transparent'} />
      ))}
    </DesktopMenuCard>
  );
}

/** The card that all menus share. It is open for as long as it is mounted. */
export function DesktopMenuCard({
  label,
  children,
  estimatedSize,
  place,
  style,
  closesOnTab = false,
  onClose,
  testID,
}: DesktopMenuCardProps) {
  const styles = useStyles();
  const viewport = useWindowDimensions();
  const card = useRef<View>(null);
  const [size, setSize] = useState<Size | null>(null);
  const latestClose = useLatest(onClose);

  useEffect(() => {
    // It covers the window, and an alert above it has keys and presses of its own.
    const layer = (card.current as unknown as HTMLElement).parentElement;
    enabledItems(card.current)[0]?.focus({ preventScroll: true });
    const moveFocus = (event: KeyboardEvent) => {
      if (closesOnTab && event.key === 'Tab') {
        event.preventDefault();
        latestClose()();
        return;
      }
      const choices = enabledItems(card.current);
      const focused = document.activeElement as HTMLElement;
      const current = choices.indexOf(focused);
      const next = nextMenuIndex(event.key, current, choices.length, isEditable(focused));
      if (next === null || isForInputMethod(event)) return;
      event.preventDefault();
      choices[next]?.focus({ preventScroll: true });
      choices[next]?.scrollIntoView({ block: 'nearest' });
    };
    const leave = (event: MouseEvent) => {
      const isInside =
        isElement(card.current) &&
        event.target instanceof Node &&
        card.current.contains(event.target);
      // The system's own menu stays away from ours.
      if (event.type === 'contextmenu') event.preventDefault();
      if (!isInside) latestClose()(event);
    };
    // On the way down, because text fields keep their key presses to themselves.
    layer?.addEventListener('keydown', moveFocus, true);
    layer?.addEventListener('pointerdown', leave);
    layer?.addEventListener('contextmenu', leave);
    return () => {
      layer?.removeEventListener('keydown', moveFocus, true);
      layer?.removeEventListener('pointerdown', leave);
      layer?.removeEventListener('contextmenu', leave);
    };
  }, [closesOnTab, latestClose]);

  return (
    <Modal transparent role="none" onRequestClose={() => onClose()}>
      <View
        ref={card}
        role="menu"
        aria-label={label}
        testID={testID}
        onLayout={({ nativeEvent }) => setSize(nativeEvent.layout)}
        style={[
          styles.card,
          { maxWidth: viewport.width - 16 },
          place(viewport, size ?? estimatedSize),
          style,
        ]}
      >
        {children}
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
