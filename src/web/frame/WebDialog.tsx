/*
 * Draws a titled card over a dimmed layer, with a close button in its header and the caller's
 * content in a scrolling body. It keeps no open state of its own: every way of closing just calls
 * `onClose`, and the caller must then stop rendering the dialog. Focus is handed to a shared hook,
 * which gets refs to the card and to the close button.
 */
import { type ReactNode, type RefObject, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { DimmedModal } from '@/ui/modal/DimmedModal';
import { useWebModalFocus } from '@/ui/modal/useModalFocus';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  title: string;
  onClose(): void;
  /** False if pressing outside the dialog must not close it, because typed text would be lost. */
  closesBeside?: boolean;
  /** Gets the focus when the dialog closes. */
  returnFocusRef?: RefObject<object | null>;
  /**
   * Names the card. The close button gets the same name with "-close" added, so "invite" gives
   * "invite-close".
   */
  testID: string;
  children: ReactNode;
}

/** The dialog of the browser surface. It is open while mounted. */
export function WebDialog({ title, onClose, closesBeside = true, ...props }: Props) {
  const { returnFocusRef, testID, children } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const card = useRef<View>(null);
  // Named as the first element to focus, because this button is always there, while `children` may
  // hold nothing that can take the focus.
  const closeButton = useRef<View>(null);
  // `visible` is constant, because the dialog exists only while it is open. Mounting and
  // unmounting take the place of switching it.
  useWebModalFocus({
    visible: true,
    containerRef: card,
    initialFocusRef: closeButton,
    returnFocusRef,
  });
  // With `closesBeside` false, only the press beside the card loses its handler. The close button
  // and the modal's own close request still call `onClose`.
  return (
    <DimmedModal
      label={title}
      onRequestClose={onClose}
      onPressBeside={closesBeside ? onClose : undefined}
    >
      <View style={styles.layer}>
        <View ref={card} style={styles.card} testID={testID}>
          <View style={styles.header}>
            <View style={styles.slot} />
            <Text
              role="heading"
              step="navigationTitle"
              centred
              numberOfLines={2}
              style={styles.title}
            >
              {title}
            </Text>
            <AccessibleButton
              ref={closeButton}
              accessibilityLabel={t('close')}
              onPress={onClose}
              style={({ pressed }) => [styles.slot, styles.close, pressed && styles.pressed]}
              testID={`${testID}-close`}
            >
              <Icon name="close" size={20} tone="secondary" />
            </AccessibleButton>
          </View>
          <ScrollView
            style={styles.scroll}
            contentContainerStyle={styles.body}
            keyboardShouldPersistTaps="handled"
          >
            {children}
          </ScrollView>
        </View>
      </View>
    </DimmedModal>
  );
}

/**
 * `box-none` keeps the centring layer from catching presses itself, so that a press beside the
 * card can reach what lies under the layer. The empty slot before the title is as wide as the
 * close button, 44, which keeps the title in the middle of the card. The body may shrink but not
 * grow: a short text gives a low card, and a long one scrolls once the card reaches 85% of the
 * height.
 */
const useStyles = themedStyles((colors, isDark) => ({
  layer: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 12,
    pointerEvents: 'box-none',
  },
  card: {
    width: '100%',
    maxWidth: 600,
    maxHeight: '85%',
    borderRadius: 20,
    overflow: 'hidden',
    // In the dark theme, the card needs a border to stand out from the page.
    borderWidth: isDark ? StyleSheet.hairlineWidth : 0,
    borderColor: colors.groupedSeparator,
    backgroundColor: isDark ? colors.bg : colors.groupedBackground,
    boxShadow: '0px 12px 40px rgba(0, 0, 0, 0.18)',
  },
  header: { flexDirection: 'row', alignItems: 'center', gap: 4, padding: 6 },
  slot: { width: 44, height: 44 },
  close: { alignItems: 'center', justifyContent: 'center', borderRadius: 22 },
  pressed: { backgroundColor: colors.surfaceHover },
  title: { flex: 1 },
  scroll: { flexGrow: 0, flexShrink: 1 },
  body: { gap: 12, padding: 12, paddingTop: 2 },
}));
