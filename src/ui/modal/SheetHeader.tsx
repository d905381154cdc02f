/*
 * Lays out a row with a left side, a title in the middle and a right side. The controls, which are
 * `headerRight` and the close button, are built once and put into the last side. In the "cancel"
 * style the row is reversed, so that same side appears on the left. The widths measured on both
 * sides meet in one state, which goes back into the row as the minimal width of each side.
 */
import { type ReactNode, type Ref, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type LayoutChangeEvent, Pressable, StyleSheet, View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

export interface SheetHeaderProps {
  /**
   * Passes through `visibleSentence` and is cut off after two lines. It has no effect while
   * `headerTitle` is set.
   */
  title?: string;
  /** Shown instead of the title's text. */
  headerTitle?: ReactNode;
  headerLeft?: ReactNode;
  /** Shown before the close button. */
  headerRight?: ReactNode;
  /** "cancel" shows "Cancel" on the left, for a form that closes by itself when it is sent. */
  closeButtonStyle?: 'text' | 'icon' | 'cancel';
  /** Shown and read out instead of "Close" or "Cancel". */
  closeLabel?: string;
}

interface Props extends SheetHeaderProps {
  onClose: () => void;
  /**
   * Points to the same pressable element in all three button styles.
   */
  closeButtonRef: Ref<View>;
}

export function SheetHeader({
  title,
  headerTitle,
  headerLeft,
  headerRight,
  closeButtonStyle = 'text',
  closeLabel,
  onClose,
  closeButtonRef,
}: Props) {
  const styles = useStyles();
  const { t } = useTranslation();

  // Both sides get the width that the wider one needs, which keeps the title in the middle.
  const [sideWidth, setSideWidth] = useState(0);
  // Measures the contents, not the sides themselves, whose width already depends on the result.
  // With 40 on the left and 64 on the right, both sides get 64, whichever reports first. The width
  // never shrinks while the header is mounted.
  const widenSides = ({ nativeEvent }: LayoutChangeEvent) =>
    setSideWidth((width) => Math.max(width, nativeEvent.layout.width));

  const isCancel = closeButtonStyle === 'cancel';
  // With the "icon" style this text is only read out, not shown.
  const closeText = closeLabel ?? t(isCancel ? 'cancel' : 'close');
  const controls = (
    <View style={styles.controls} onLayout={widenSides}>
      {headerRight}
      <Pressable
        ref={closeButtonRef}
        role="button"
        accessibilityLabel={closeText}
        onPress={onClose}
        style={({ pressed }) => [styles.close, pressed && styles.pressed]}
      >
        {closeButtonStyle === 'icon' ? (
          <Icon name="close" size={24} tone="secondary" />
        ) : (
          <Text tone="brand" maxFontSizeMultiplier={1.5}>
            {closeText}
          </Text>
        )}
      </Pressable>
    </View>
  );

  return (
    <View style={[styles.header, isCancel && styles.cancelFirst]}>
      <View style={[styles.side, { minWidth: sideWidth }]}>
        {headerLeft && <View onLayout={widenSides}>{headerLeft}</View>}
      </View>
      <View style={styles.title}>
        {headerTitle ?? (
          <Text
            role="heading"
            numberOfLines={2}
            step="navigationTitle"
            centred
            maxFontSizeMultiplier={1.5}
          >
            {title && visibleSentence(title)}
          </Text>
        )}
      </View>
      <View style={[styles.side, !isCancel && styles.rightSide, { minWidth: sideWidth }]}>
        {controls}
      </View>
    </View>
  );
}

/**
 * The sides start at zero and share what the title leaves: in a row 360 wide, the padding leaves
 * 344, so a title of 120 gives each side 112. A long title shrinks and wraps, because the sides
 * keep their minimal width.
 */
const useStyles = themedStyles((colors) => ({
  header: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
  },
  cancelFirst: { flexDirection: 'row-reverse' },
  title: { flexShrink: 1, alignItems: 'center', paddingVertical: 4 },
  side: { flexGrow: 1, flexBasis: 0, flexDirection: 'row' },
  rightSide: { justifyContent: 'flex-end' },
  controls: { flexShrink: 0, flexDirection: 'row', alignItems: 'center' },
  pressed: { backgroundColor: colors.surfaceHover },
  close: {
    minWidth: 48,
    minHeight: 48,
    paddingHorizontal: 8,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
  },
}));
