import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Pressable, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { isForInputMethod } from '@/model/screen/keyboardShortcut';
import { Modal } from '@/platform/modal';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { focusRing, isLit } from '@/ui/desktop/focusRing';
import { useClosedByNavigation } from '@/ui/frame/useClosedByNavigation';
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
  /** The menu's name for screen readers. */
  label: string;
  /** Rows with the role "menuitem" or "menuitemradio". There may be a search field among them. */
  children: ReactNode;
  /** Used to position the menu until its real size has been measured. */
  estimatedSize: Size;
  place: (viewport: Size, menu: Size) => { left: number; top: number };
  style?: ViewStyle;
  closesOnTab?: boolean;
  /** `press` is the press outside the menu, if the menu closes because of one. */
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
  useClosedByNavigation({ close: () => onClose() });

  useEffect(() => {
    // The listeners are added to the modal's layer, which covers the whole window. On the document, they
    // would also be called for an alert that is open above the menu.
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
      // Keeps the browser's own context menu from opening.
      if (event.type === 'contextmenu') event.preventDefault();
      if (!isInside) latestClose()(event);
    };
    // In the capture phase, because text fields stop the propagation of their key presses.
    layer?.addEventListener('keydown', moveFocus, true);
    // Not "pointerdown": a modal ignores only the mouse events of a double click that has opened it.
    layer?.addEventListener('mousedown', leave);
    layer?.addEventListener('contextmenu', leave);
    return () => {
      layer?.removeEventListener('keydown', moveFocus, true);
      layer?.removeEventListener('mousedown', leave);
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
