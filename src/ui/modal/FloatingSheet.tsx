import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AboveKeyboard } from '@/ui/frame/AboveKeyboard';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { DimmedModal } from './DimmedModal';

const MARGIN = 10;

interface Props {
  visible: boolean;
  title: string;
  /** By default, the sheet is as high as its content. */
  height?: number;
  onClose(): void;
  /** Called when the sheet has left the screen. */
  onDismiss?(): void;
  /** Stays in view above the children, such as a search field. */
  header?: ReactNode;
  /** Stays in view below the children. */
  footer?: ReactNode;
  /** Shown above everything else, such as a toast. */
  overlay?: ReactNode;
  testID: string;
  children: ReactNode;
}

/** A card at the lower edge, above the dimmed screen. */
export function FloatingSheet({ visible, title, onClose, testID, ...sheet }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { bottom } = useSafeAreaInsets();
  return (
    <DimmedModal
      label={title}
      visible={visible}
      onRequestClose={onClose}
      onPressBeside={onClose}
      onDismiss={sheet.onDismiss}
    >
      {/* The margin is for the system's bar. It is not added to the height of an open keyboard, which covers the bar. */}
      <AboveKeyboard style={[styles.layer, { marginBottom: Math.max(bottom - MARGIN, 0) }]}>
        <View
          accessibilityViewIsModal
          style={[styles.sheet, { height: sheet.height }]}
          testID={testID}
        >
          <View style={styles.handle} />
          <View style={styles.header}>
            <Text role="heading" step="navigationTitle" numberOfLines={2} style={styles.title}>
              {title}
            </Text>
            <AccessibleButton
              accessibilityLabel={t('close')}
              hitSlop={8}
              onPress={onClose}
              style={styles.close}
              testID={`${testID}-close`}
            >
              <Icon name="close" size={18} tone="secondary" />
            </AccessibleButton>
          </View>
          {sheet.header ? <View style={styles.body}>{sheet.header}</View> : null}
          <ScrollView
            keyboardShouldPersistTaps="handled"
            contentContainerStyle={styles.body}
            testID={`${testID}-scroll`}
          >
            {sheet.children}
          </ScrollView>
          {sheet.footer}
        </View>
      </AboveKeyboard>
      {sheet.overlay}
    </DimmedModal>
  );
}

const useStyles = themedStyles((colors, isDark) => ({
  layer: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'flex-end',
    paddingHorizontal: MARGIN,
    pointerEvents: 'box-none',
  },
  sheet: {
    width: '100%',
    maxWidth: 560,
    marginBottom: MARGIN,
    maxHeight: '90%',
    flexShrink: 1,
    overflow: 'hidden',
    borderRadius: 24,
    // Separates a dark sheet from the dark screen behind it.
    borderWidth: isDark ? StyleSheet.hairlineWidth : 0,
    borderColor: colors.groupedSeparator,
    backgroundColor: isDark ? colors.bg : colors.groupedBackground,
  },
  handle: {
    width: 36,
    height: 4,
    alignSelf: 'center',
    marginTop: 8,
    borderRadius: 2,
    backgroundColor: colors.groupedSeparator,
  },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingLeft: 20,
    paddingRight: 12,
    paddingTop: 4,
    paddingBottom: 10,
  },
  title: { flex: 1, minWidth: 0 },
  close: {
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
    backgroundColor: colors.selectionBackgroundInactive,
  },
  body: { gap: 12, paddingHorizontal: 12, paddingBottom: 12 },
}));
