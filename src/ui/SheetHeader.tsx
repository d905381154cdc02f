import Ionicons from '@expo/vector-icons/Ionicons';
import { type ReactNode, type Ref, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type LayoutChangeEvent, Pressable, StyleSheet, Text, View } from 'react-native';
import { useTheme } from './theme';
import { mobileTypography } from './typography';

export interface SheetHeaderProps {
  title?: string;
  /** Drawn in place of the title's text. */
  headerTitle?: ReactNode;
  headerLeft?: ReactNode;
  /** Stands before the close button. */
  headerRight?: ReactNode;
  closeButtonStyle?: 'text' | 'icon';
}

interface Props extends SheetHeaderProps {
  onClose: () => void;
  closeButtonRef: Ref<View>;
}

export function SheetHeader({
  title,
  headerTitle,
  headerLeft,
  headerRight,
  closeButtonStyle = 'text',
  onClose,
  closeButtonRef,
}: Props) {
  const { colors } = useTheme();
  const { t } = useTranslation();

  // Both sides get the width that the wider one needs, which keeps the title in the middle.
  const [sideWidth, setSideWidth] = useState(0);
  const widenSides = ({ nativeEvent }: LayoutChangeEvent) =>
    setSideWidth((width) => Math.max(width, nativeEvent.layout.width));

  const titleView = headerTitle ?? (
    <Text role="heading" numberOfLines={1} style={[styles.title, { color: colors.text }]}>
      {title}
    </Text>
  );
  const controls = (
    <View style={styles.controls} onLayout={widenSides}>
      {headerRight}
      <Pressable
        ref={closeButtonRef}
        role="button"
        accessibilityLabel={t('close')}
        onPress={onClose}
        style={({ pressed }) => [styles.close, pressed && { backgroundColor: colors.surfaceHover }]}
      >
        {closeButtonStyle === 'icon' ? (
          <Ionicons name="close" size={24} color={colors.textSecondary} />
        ) : (
          <Text style={[mobileTypography.body, { color: colors.brand }]}>{t('close')}</Text>
        )}
      </Pressable>
    </View>
  );

  return (
    <View style={[styles.header, { borderBottomColor: colors.border }]}>
      {headerLeft ? (
        <>
          <View style={[styles.side, { minWidth: sideWidth }]}>
            <View onLayout={widenSides}>{headerLeft}</View>
          </View>
          <View style={styles.balancedTitle}>{titleView}</View>
          <View style={[styles.side, styles.rightSide, { minWidth: sideWidth }]}>{controls}</View>
        </>
      ) : (
        <>
          <View style={styles.centredTitle}>{titleView}</View>
          {controls}
        </>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    paddingHorizontal: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  title: { ...mobileTypography.navigationTitle, textAlign: 'center' },
  centredTitle: {
    position: 'absolute',
    left: 96,
    right: 96,
    top: 0,
    bottom: 0,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
  balancedTitle: { flexShrink: 1, alignItems: 'center' },
  side: { flexGrow: 1, flexBasis: 0, flexDirection: 'row' },
  rightSide: { justifyContent: 'flex-end' },
  controls: {
    minWidth: 64,
    flexShrink: 0,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
  },
  close: {
    minWidth: 48,
    minHeight: 48,
    paddingHorizontal: 8,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
