import Ionicons from '@expo/vector-icons/Ionicons';
import { type ReactNode, type RefObject, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Modal, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useTheme } from '@/ui/theme';
import { useEscapeKey, useWebModalFocus } from '@/ui/useModalFocus';
import { desktopControlMetrics, desktopTypography } from './desktopTokens';

export interface DesktopDialogProps {
  title: string;
  /** The person asked to close, and nothing speaks against it. */
  onClose: () => void;
  children?: ReactNode;
  /** The close button when absent. */
  initialFocusRef?: RefObject<object | null>;
  returnFocusRef?: RefObject<object | null>;
  /** An operation of the dialog is running: it says so and stays. */
  busy?: boolean;
  /** Another dialog lies above this one. */
  suspended?: boolean;
}

/** The desktop surface's one modal dialog. It is open for as long as it is mounted. */
export function DesktopDialog({
  title,
  onClose,
  children,
  initialFocusRef,
  returnFocusRef,
  busy = false,
  suspended = false,
}: DesktopDialogProps) {
  const { colors } = useTheme();
  const { t } = useTranslation();
  const card = useRef<View>(null);
  const closeButton = useRef<View>(null);

  const requestClose = () => {
    if (!busy && !suspended) onClose();
  };
  useEscapeKey(!suspended, requestClose, { includeEditable: true });
  useWebModalFocus({
    visible: true,
    containerRef: card,
    initialFocusRef: initialFocusRef ?? closeButton,
    returnFocusRef,
    suspended,
  });

  return (
    <Modal transparent animationType="none">
      <View style={styles.layer}>
        <View
          aria-hidden
          style={styles.backdrop}
          onStartShouldSetResponder={() => true}
          onResponderRelease={requestClose}
        />
        <View
          ref={card}
          role="dialog"
          aria-modal
          aria-label={title}
          style={[styles.card, { backgroundColor: colors.bg, borderColor: colors.border }]}
        >
          <View style={styles.header}>
            <Text role="heading" style={[styles.title, { color: colors.text }]}>
              {title}
            </Text>
            {busy ? (
              <Text
                aria-live="polite"
                style={[desktopTypography.metadata, { color: colors.textSecondary }]}
              >
                {t('desktop_dialog_busy')}
              </Text>
            ) : null}
            <Pressable
              ref={closeButton}
              role="button"
              accessibilityLabel={t('close')}
              accessibilityHint={busy ? t('desktop_dialog_busy') : undefined}
              disabled={busy}
              onPress={requestClose}
              style={({ pressed }) => [
                styles.close,
                pressed && { backgroundColor: colors.surfaceHover },
                busy && styles.busy,
              ]}
            >
              <Ionicons name="close" size={18} color={colors.textSecondary} />
            </Pressable>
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
    </Modal>
  );
}

const styles = StyleSheet.create({
  layer: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0, 0, 0, 0.18)' },
  card: {
    width: '100%',
    maxWidth: desktopControlMetrics.dialogWidth,
    maxHeight: '100%',
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: 12,
    overflow: 'hidden',
    boxShadow: '0px 12px 40px rgba(0, 0, 0, 0.16)',
  },
  header: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingLeft: 16,
    paddingRight: 8,
    paddingVertical: 8,
  },
  title: { ...desktopTypography.dialogTitle, flex: 1 },
  close: {
    width: 32,
    height: 32,
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: desktopControlMetrics.radiusSmall,
  },
  busy: { opacity: 0.4 },
  scroll: { flexGrow: 0, flexShrink: 1 },
  body: { padding: 16, paddingTop: 8 },
});
