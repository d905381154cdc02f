/*
 * Lays out a composer's menu items as a row of equal tiles, each with an icon on a round plate and
 * a label below it. The menu keeps no state of its own: the caller passes the items, hears of a
 * press through the item's `onPress`, and marks an open panel with `active`. When the menu
 * appears, its first tile is handed to the screen reader helper.
 */
import { useEffect, useRef } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { leadScreenReaderTo } from '@/platform/screenReader';
import { Icon, type IconName } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { withOpacity } from '@/ui/theme/withOpacity';

export interface ComposerMenuItem {
  /**
   * Must be unique among the items, since it is the tile's React key and the end of its test ID.
   */
  id: string;
  icon: IconName;
  label: string;
  onPress(): void;
  /** Whether the item's panel is open. Undefined if the item opens nothing beside the menu. */
  active?: boolean;
}

/** The actions of a composer's plus button, side by side. */
export function ComposerActionMenu({ items }: { items: readonly ComposerMenuItem[] }) {
  const styles = useStyles();
  const first = useRef<View>(null);
  // Runs once, after the first render, when the ref already holds the first tile. Items that
  // change later don't call the helper again.
  useEffect(() => leadScreenReaderTo(first.current), []);
  return (
    <View style={styles.panel} testID="composer-menu">
      {items.map(({ id, icon, label, onPress, active }, index) => (
        <Pressable
          key={id}
          ref={index === 0 ? first : undefined}
          role="button"
          accessibilityLabel={label}
          aria-expanded={active}
          onPress={onPress}
          style={({ pressed }) => [styles.tile, pressed && styles.pressed]}
          testID={`composer-menu-${id}`}
        >
          <View style={[styles.plate, active && styles.activePlate]}>
            <Icon name={icon} size={18} tone="brand" />
          </View>
          <Text
            step="metadata"
            centred
            numberOfLines={2}
            maxFontSizeMultiplier={1.2}
            style={styles.label}
          >
            {label}
          </Text>
        </Pressable>
      ))}
    </View>
  );
}

/**
 * Tiles start at a width of 68 and then grow or shrink alike to fill the row. If 310 points are
 * left for four tiles, each becomes 77.5 wide.
 */
const useStyles = themedStyles((colors) => ({
  panel: {
    flexDirection: 'row',
    gap: 2,
    padding: 2,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: 14,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  tile: {
    flexBasis: 68,
    flexGrow: 1,
    flexShrink: 1,
    alignItems: 'center',
    gap: 6,
    paddingVertical: 10,
    borderRadius: 12,
    backgroundColor: withOpacity(colors.brand, 0.05),
  },
  label: { fontSize: 12, lineHeight: 16 },
  pressed: { backgroundColor: withOpacity(colors.brand, 0.14) },
  plate: {
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
    backgroundColor: withOpacity(colors.brand, 0.1),
  },
  activePlate: { backgroundColor: withOpacity(colors.brand, 0.2) },
}));
