/*
 * Keeps whether the menu is open and places it directly above its button. A press opens it; a
 * choice or the menu's own `onClose` closes it. The items come from the caller, and each handler
 * is wrapped so that the caller need not close anything.
 */
import { useRef, useState } from 'react';
import { StyleSheet, type View } from 'react-native';
import { DesktopComposerIconButton } from '@/chat/composer/desktop/DesktopComposerButtons';
import { DesktopMenu, type DesktopMenuItem } from '@/ui/desktop/menu/DesktopMenu';

interface Props {
  label: string;
  items: readonly DesktopMenuItem[];
  disabled?: boolean;
  onOpen?(): void;
  testID: string;
}

/** The button at the left end of the toolbar. Its menu lists what can be added to a message. */
export function DesktopComposerMenuButton({ label, items, disabled, onOpen, testID }: Props) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<View>(null);
  const close = () => setOpen(false);
  return (
    <>
      <DesktopComposerIconButton
        actionRef={button}
        icon="add"
        selected={isOpen}
        disabled={disabled}
        accessibilityLabel={label}
        onPress={() => {
          setOpen(true);
          onOpen?.();
        }}
        testID={testID}
      />
      {isOpen && !disabled && (
        <DesktopMenu
          label={label}
          items={items.map((item) => ({
            ...item,
            // Closes the menu before the action runs, so that it does not stay open over whatever
            // the action shows.
            onSelect: () => {
              close();
              item.onSelect();
            },
          }))}
          estimatedSize={{ width: MENU_WIDTH, height: 140 }}
          place={(_, menu) => {
            // In the browser, the ref of a view holds its DOM element, which can be measured.
            const anchor = button.current as unknown as HTMLElement;
            const { left, top } = anchor.getBoundingClientRect();
            // The menu's lower edge meets the button's upper edge. With the button at 700 and a
            // height of 140, the menu starts at 560. With the button at 100 the result would be
            // -40, so 8 is used to keep it inside the window.
            return { left, top: Math.max(8, top - menu.height) };
          }}
          style={styles.menu}
          closesOnTab
          onClose={close}
        />
      )}
    </>
  );
}

/**
 * Used for both the estimate and the real style, so that the two widths cannot differ.
 */
const MENU_WIDTH = 220;

const styles = StyleSheet.create({ menu: { width: MENU_WIDTH } });
