import { useEffect, useRef } from 'react';
import {
  Pressable,
  ScrollView,
  type StyleProp,
  StyleSheet,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import { AnimatedView, cssAnimation } from '@/platform/animatedView';
import {
  chooseButton,
  type DrawnDialog,
  dismissDialog,
  drawnDialogs,
} from '@/platform/dialogs/drawnDialogs';
import type { DialogButton } from '@/platform/dialogs/types';
import { focusForScreenReader } from '@/platform/screenReader';
import { surface } from '@/platform/surface';
import { DesktopAlert } from '@/ui/desktop/DesktopAlert';
import { Text } from '@/ui/Text';
import { textColumns } from '@/ui/text/textColumns';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { Tone } from '@/ui/theme/tones';
import { useSettled } from '@/ui/time/useSettled';
import { AppModal } from './AppModal';

/**
 * Shows the alerts and action sheets for which the system has no dialog of its own. The app's root
 * component renders this once.
 */
export function DialogHost() {
  const styles = useStyles();
  const dialog = useStore(drawnDialogs, ({ stack }) => stack.at(-1));
  // The first half of a double tap may have opened the dialog. The second half must not close it.
  const isSettled = useSettled(dialog?.id ?? false);
  if (!dialog) return null;
  if (surface === 'desktop' && dialog.kind === 'alert') {
    return <DesktopAlert key={dialog.id} dialog={dialog} />;
  }
  return (
    <AppModal
      key={dialog.id}
      transparent
      animationType="none"
      onClose={() => dismissDialog(dialog)}
      aria-label={dialog.title}
    >
      <AnimatedView
        aria-hidden
        style={[styles.backdrop, fadeIn]}
        // A plain view instead of a button, so that the Tab key skips it.
        onStartShouldSetResponder={() => true}
        onResponderRelease={() => isSettled && dismissDialog(dialog)}
      />
      {dialog.kind === 'alert' ? <Alert dialog={dialog} /> : <ActionSheet dialog={dialog} />}
    </AppModal>
  );
}

const isCancel = (button: DialogButton): boolean => button.style === 'cancel';

function Alert({ dialog }: { dialog: DrawnDialog }) {
  const styles = useStyles();
  const screen = useWindowDimensions();
  const { buttons } = dialog;
  const sideBySide = buttons.length === 2 && buttons.every(({ text }) => fitsHalf(text, screen));
  // "Cancel" is on the left of two buttons, and at the end of a list of buttons.
  const inOrder = [...buttons].sort((one, other) =>
    sideBySide
      ? Number(isCancel(other)) - Number(isCancel(one))
      : Number(isCancel(one)) - Number(isCancel(other)),
  );
  return (
    <View style={styles.alertLayer}>
      <AnimatedView style={[styles.alert, growIn]}>
        {dialog.title || dialog.message ? <DialogText dialog={dialog} /> : null}
        <View style={[styles.alertButtons, sideBySide && styles.sideBySide]}>
          {inOrder.map((button, index) => (
            <Choice
              key={index}
              dialog={dialog}
              button={button}
              style={[styles.alertButton, sideBySide && styles.half]}
              pressedStyle={styles.alertButtonPressed}
            />
          ))}
        </View>
      </AnimatedView>
    </View>
  );
}

function ActionSheet({ dialog }: { dialog: DrawnDialog }) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const row = { dialog, style: styles.sheetButton, pressedStyle: styles.sheetButtonPressed };
  return (
    <View style={[styles.sheetLayer, { paddingBottom: Math.max(bottom, 8) }]}>
      <AnimatedView style={[styles.sheet, slideIn]}>
        <View style={styles.sheetGroup}>
          {dialog.title || dialog.message ? <DialogText dialog={dialog} quiet /> : null}
          {dialog.buttons
            .filter((button) => !isCancel(button))
            .map((button, index) => (
              <View key={index} style={styles.sheetRow}>
                <Choice {...row} button={button} />
              </View>
            ))}
        </View>
        {dialog.buttons.filter(isCancel).map((button, index) => (
          <View key={index} style={styles.sheetGroup}>
            <Choice {...row} button={button} />
          </View>
        ))}
      </AnimatedView>
    </View>
  );
}

function DialogText({ dialog, quiet = false }: { dialog: DrawnDialog; quiet?: boolean }) {
  const styles = useStyles();
  return (
    <ScrollView
      style={styles.text}
      contentContainerStyle={quiet ? styles.quietContent : styles.textContent}
    >
      {dialog.title ? (
        <Text
          role="heading"
          step={quiet ? 'metadata' : 'navigationTitle'}
          tone={quiet ? 'muted' : 'primary'}
          centred
          style={styles.title}
        >
          {dialog.title}
        </Text>
      ) : null}
      {dialog.message ? (
        <Text step={quiet ? 'metadata' : 'secondary'} tone="secondary" centred>
          {dialog.message}
        </Text>
      ) : null}
    </ScrollView>
  );
}

interface ChoiceProps {
  dialog: DrawnDialog;
  button: DialogButton;
  style: StyleProp<ViewStyle>;
  pressedStyle: StyleProp<ViewStyle>;
}

function Choice({ dialog, button, style, pressedStyle }: ChoiceProps) {
  const styles = useStyles();
  const view = useRef<View>(null);
  // A screen reader begins at this button: "Cancel", or else the first button.
  const isSafest = button === (dialog.buttons.find(isCancel) ?? dialog.buttons[0] ?? button);
  useEffect(() => {
    if (isSafest) focusForScreenReader(view.current);
  }, [isSafest]);
  return (
    <Pressable
      ref={view}
      role="button"
      onPress={() => chooseButton(dialog, button)}
      style={({ pressed }) => [styles.choice, style, pressed && pressedStyle]}
    >
      <Text tone={choiceTone(button)} centred style={styles.choiceText}>
        {button.text}
      </Text>
    </Pressable>
  );
}

function choiceTone({ style }: DialogButton): Tone {
  if (style === 'destructive') return 'error';
  return style === 'cancel' ? 'primary' : 'brand';
}

const ALERT_WIDTH = 304;
const ALERT_MARGIN = 32;

/**
 * Whether a label fits on one line of a button that is half as wide as the alert. Such a button holds 13 letters of the
 * usual size, or one less for every 15 points by which a narrow screen makes the alert narrower.
 */
function fitsHalf(label: string, { width, fontScale }: { width: number; fontScale: number }) {
  const missingWidth = Math.max(0, ALERT_WIDTH + 2 * ALERT_MARGIN - width);
  return textColumns(label) * fontScale <= 13 - missingWidth / 15;
}

const fadeIn = cssAnimation({
  animationName: { from: { opacity: 0 }, to: { opacity: 1 } },
  animationDuration: 160,
});
const growIn = cssAnimation({
  animationName: {
    from: { opacity: 0, transform: [{ scale: 1.06 }] },
    to: { opacity: 1, transform: [{ scale: 1 }] },
  },
  animationDuration: 180,
  animationTimingFunction: 'ease-out',
});
const slideIn = cssAnimation({
  animationName: {
    from: { opacity: 0, transform: [{ translateY: 48 }] },
    to: { opacity: 1, transform: [{ translateY: 0 }] },
  },
  animationDuration: 220,
  animationTimingFunction: 'ease-out',
});

const useStyles = themedStyles((colors, isDark) => ({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: metrics.dialog.backdrop },
  alertLayer: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: ALERT_MARGIN,
    pointerEvents: 'box-none',
  },
  alert: {
    width: '100%',
    maxWidth: ALERT_WIDTH,
    maxHeight: '100%',
    borderRadius: 20,
    padding: 16,
    gap: 20,
    backgroundColor: colors.groupedSurface,
    boxShadow: '0px 12px 40px rgba(0, 0, 0, 0.18)',
  },
  text: { flexGrow: 0, flexShrink: 1 },
  textContent: { paddingTop: 8, paddingHorizontal: 8, gap: 6 },
  quietContent: { paddingVertical: 14, paddingHorizontal: 16, gap: 4 },
  title: { fontWeight: '600' },
  alertButtons: { gap: 8, flexShrink: 0 },
  sideBySide: { flexDirection: 'row' },
  half: { flex: 1 },
  choice: { alignItems: 'center', justifyContent: 'center', paddingHorizontal: 12 },
  choiceText: { fontWeight: '500' },
  alertButton: {
    minHeight: 44,
    paddingVertical: 8,
    borderRadius: 12,
    backgroundColor: isDark ? colors.surfaceHover : colors.groupedBackground,
  },
  alertButtonPressed: { backgroundColor: isDark ? colors.groupedSeparator : colors.avatarGroupBg },
  sheetLayer: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'flex-end',
    paddingHorizontal: 8,
    paddingTop: 48,
    pointerEvents: 'box-none',
  },
  sheet: { width: '100%', maxWidth: 480, maxHeight: '100%', gap: 8 },
  sheetGroup: {
    borderRadius: 16,
    overflow: 'hidden',
    flexShrink: 1,
    backgroundColor: colors.groupedSurface,
  },
  sheetRow: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.border },
  sheetButton: { minHeight: 56, paddingVertical: 12 },
  sheetButtonPressed: { backgroundColor: colors.surfaceHover },
}));
