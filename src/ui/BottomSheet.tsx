import Ionicons from '@expo/vector-icons/Ionicons';
import {
  memo,
  type ReactNode,
  type Ref,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useRef,
} from 'react';
import { useTranslation } from 'react-i18next';
import {
  KeyboardAvoidingView,
  Modal,
  Pressable,
  ScrollView,
  StyleSheet,
  Text,
  View,
} from 'react-native';
import {
  SafeAreaProvider,
  SafeAreaView,
  useSafeAreaFrame,
  useSafeAreaInsets,
} from 'react-native-safe-area-context';
import { os } from '@/platform/os';
import { focusForScreenReader } from '@/platform/screenReader';
import { useTheme } from './theme';
import { mobileTypography } from './typography';
import { usePresence } from './usePresence';

export interface BottomSheetHandle {
  /**
   * Closes the sheet and runs the next step once it is out of the way: iOS refuses to show a
   * second modal while the first one is leaving.
   */
  close(then?: () => void): void;
}

export interface BottomSheetProps {
  ref?: Ref<BottomSheetHandle>;
  isOpen: boolean;
  /** The close button or the system's back was pressed: the owner sets `isOpen` to false. */
  onClose: () => void;
  title?: string;
  /** Drawn in place of the title's text. */
  headerTitle?: ReactNode;
  headerLeft?: ReactNode;
  /** Stands before the close button. */
  headerRight?: ReactNode;
  closeButtonStyle?: 'text' | 'icon';
  children?: ReactNode;
  /** On the desktop surface a centred dialog takes the sheet's place in a wide window. */
  preferDialogOnWeb?: boolean;
  avoidKeyboard?: boolean;
  bodyBackgroundColor?: string;
  /** Gets the screen reader back when the sheet closes. */
  returnFocusRef?: RefObject<object | null>;
}

export function BottomSheet({ ref, ...sheet }: BottomSheetProps) {
  const { isOpen, onClose } = sheet;
  const nextStep = useRef<(() => void) | undefined>(undefined);
  const runNextStep = () => {
    const step = nextStep.current;
    nextStep.current = undefined;
    step?.();
  };
  const { isPresent, onDismiss } = usePresence(isOpen, runNextStep);
  const closeButton = useRef<View>(null);
  useScreenReaderFocus(isOpen, closeButton, sheet.returnFocusRef);

  const close = (then?: () => void) => {
    nextStep.current = then;
    onClose();
  };
  useImperativeHandle(ref, () => ({ close }));
  // An owner may let go of the whole sheet in place of closing it.
  useEffect(() => () => void setTimeout(runNextStep), []);

  const initialMetrics = { insets: useSafeAreaInsets(), frame: useSafeAreaFrame() };
  if (!isPresent) return null;
  return (
    <Modal
      visible={isOpen}
      animationType="slide"
      onRequestClose={() => close()}
      onDismiss={onDismiss}
      statusBarTranslucent
      navigationBarTranslucent
      aria-label={sheet.title}
    >
      <SafeAreaProvider initialMetrics={initialMetrics}>
        <SheetPage {...sheet} onClose={() => close()} closeButton={closeButton} />
      </SafeAreaProvider>
    </Modal>
  );
}

type SheetPageProps = Omit<BottomSheetProps, 'ref'> & { closeButton: RefObject<View | null> };

/** While it slides away it keeps what it showed, even when its owner has already cleared that. */
const SheetPage = memo(
  function SheetPage({
    onClose,
    title,
    headerTitle,
    headerLeft,
    headerRight,
    closeButtonStyle = 'text',
    children,
    avoidKeyboard = true,
    bodyBackgroundColor,
    closeButton,
  }: SheetPageProps) {
    const { colors } = useTheme();
    const { t } = useTranslation();

    const titleView = headerTitle ?? (
      <Text role="heading" numberOfLines={1} style={[styles.title, { color: colors.text }]}>
        {title}
      </Text>
    );
    const close = (
      <Pressable
        ref={closeButton}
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
    );

    return (
      <SafeAreaView style={[styles.page, { backgroundColor: colors.bg }]}>
        <View accessibilityViewIsModal style={styles.page}>
          <View style={[styles.header, { borderBottomColor: colors.border }]}>
            {headerLeft ? (
              <>
                <View style={styles.balancedSlot}>{headerLeft}</View>
                <View style={styles.balancedTitle}>{titleView}</View>
              </>
            ) : (
              <>
                <View style={styles.centredTitle}>{titleView}</View>
                <View style={styles.emptySlot} />
              </>
            )}
            <View style={[styles.rightSlot, headerLeft ? styles.balancedSlot : null]}>
              {headerRight}
              {close}
            </View>
          </View>
          <KeyboardAvoidingView
            behavior="padding"
            enabled={avoidKeyboard && os !== 'ios'}
            style={styles.page}
          >
            <ScrollView
              style={{ backgroundColor: bodyBackgroundColor ?? colors.bg }}
              contentContainerStyle={styles.body}
              keyboardShouldPersistTaps="handled"
              automaticallyAdjustKeyboardInsets={avoidKeyboard}
            >
              {children}
            </ScrollView>
          </KeyboardAvoidingView>
        </View>
      </SafeAreaView>
    );
  },
  (_, next) => !next.isOpen,
);

function useScreenReaderFocus(
  isOpen: boolean,
  closeButton: RefObject<object | null>,
  returnFocusRef: RefObject<object | null> | undefined,
): void {
  useEffect(() => {
    if (!isOpen || !returnFocusRef) return;
    const frame = requestAnimationFrame(() => focusForScreenReader(closeButton.current));
    return () => {
      cancelAnimationFrame(frame);
      requestAnimationFrame(() => focusForScreenReader(returnFocusRef.current));
    };
  }, [isOpen, returnFocusRef]);
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  header: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  emptySlot: { width: 64 },
  rightSlot: {
    minWidth: 64,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
  },
  balancedSlot: { flexGrow: 1, flexBasis: 0 },
  balancedTitle: { flexShrink: 1, alignItems: 'center' },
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
  title: { ...mobileTypography.navigationTitle, textAlign: 'center' },
  close: {
    minWidth: 48,
    minHeight: 48,
    paddingHorizontal: 8,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
  },
  body: { paddingHorizontal: 16, paddingBottom: 16 },
});
