import { type ReactNode, type RefObject, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, View } from 'react-native';
import { visibleSentence } from '@/model/text/visibleText';
import { Pressable } from '@/platform/pressable';
import { useClosedByNavigation } from '@/ui/frame/useClosedByNavigation';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useBriefLock } from '@/ui/useBriefLock';
import { DialogLock } from './DesktopDialogClose';
import { DesktopModalFrame } from './DesktopModalFrame';
import { desktopControlMetrics } from './desktopTokens';

export interface DesktopDialogProps {
  title: string;
  /** Shown beside the close button. */
  actions?: ReactNode;
  /** Called when the person closes the dialog. See `busy` and `suspended`. */
  onClose: () => void;
  children?: ReactNode;
  /** If false, the body has a fixed height and no padding, for children that scroll by themselves. */
  scrolls?: boolean;
  /** Stays in view below the children. */
  footer?: ReactNode;
  /** Gets the focus when the dialog opens. The close button by default. */
  initialFocusRef?: RefObject<object | null>;
  returnFocusRef?: RefObject<object | null>;
  /** While an operation of the dialog is running, the dialog says so and can't be closed for a while. */
  busy?: boolean;
  /**
   * Keeps the upper edge in place when the height of the content changes. In a centred dialog, a button
   * could move while the person presses it.
   */
  steady?: boolean;
  /** Whether another dialog is open on top of this one. */
  suspended?: boolean;
  /** Whether the dialog has typed text that is not saved. See `useClosedByNavigation`. */
  isChanged?: boolean;
  /** Keeps the dialog open when a notification opens another page, because the person has to answer a question. */
  staysOpen?: boolean;
}

/** The desktop's modal dialog. It is open while it is mounted. */
export function DesktopDialog({
  title,
  actions,
  onClose,
  children,
  scrolls = true,
  footer,
  initialFocusRef,
  returnFocusRef,
  busy = false,
  steady = false,
  suspended = false,
  isChanged = false,
  staysOpen = false,
}: DesktopDialogProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const card = useRef<View>(null);
  const closeButton = useRef<View>(null);

  useClosedByNavigation({ isOpen: !staysOpen, isChanged, close: onClose });
  const isLocked = useBriefLock(busy);
  const requestClose = () => {
    if (!isLocked && !suspended) onClose();
  };
  const closable = <DialogLock value={isLocked}>{children}</DialogLock>;
  return (
    <DesktopModalFrame
      label={title}
      frameRef={card}
      initialFocusRef={initialFocusRef ?? closeButton}
      returnFocusRef={returnFocusRef}
      suspended={suspended}
      onEscape={requestClose}
      onPressBeside={requestClose}
      style={[styles.card, steady && styles.steady]}
    >
      <View style={styles.header}>
        <Text role="heading" step="desktop.dialogTitle" style={styles.title}>
          {visibleSentence(title)}
        </Text>
        {busy ? (
          <Text aria-live="polite" step="desktop.metadata" tone="secondary">
            {t('desktop_dialog_busy')}
          </Text>
        ) : null}
        <View style={styles.actions}>{actions}</View>
        <Pressable
          ref={closeButton}
          role="button"
          accessibilityLabel={t('close')}
          accessibilityHint={busy ? t('desktop_dialog_busy') : undefined}
          disabled={isLocked}
          onPress={requestClose}
          style={({ pressed }) => [
            styles.close,
            pressed && styles.pressed,
            isLocked && styles.locked,
          ]}
        >
          <Icon name="close" size={18} tone="secondary" />
        </Pressable>
      </View>
      {scrolls ? (
        <ScrollView
          style={styles.scroll}
          contentContainerStyle={styles.body}
          keyboardShouldPersistTaps="handled"
        >
          {closable}
        </ScrollView>
      ) : (
        <View style={styles.filled}>{closable}</View>
      )}
      {footer}
    </DesktopModalFrame>
  );
}

const useStyles = themedStyles((colors) => ({
  card: { width: '100%', maxWidth: desktopControlMetrics.dialogWidth },
  steady: { flexShrink: 1, marginTop: 40, marginBottom: 'auto' },
  header: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingLeft: 16,
    paddingRight: 8,
    paddingVertical: 8,
  },
  title: { flex: 1 },
  // Keeps the header equally high with and without actions.
  actions: { flexDirection: 'row', marginVertical: -8 },
  close: {
    width: 32,
    height: 32,
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: desktopControlMetrics.radiusSmall,
  },
  pressed: { backgroundColor: colors.surfaceHover },
  locked: { opacity: 0.4 },
  scroll: { flexGrow: 0, flexShrink: 1 },
  body: { padding: 16, paddingTop: 8 },
  filled: { height: 400, flexShrink: 1 },
}));
