import {
  memo,
  type ReactNode,
  type Ref,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { useWindowDimensions, View } from 'react-native';
import {
  SafeAreaProvider,
  SafeAreaView,
  useSafeAreaFrame,
  useSafeAreaInsets,
} from 'react-native-safe-area-context';
import { focusForScreenReader } from '@/platform/screenReader';
import { surface } from '@/platform/surface';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { PageBody } from '@/ui/frame/PageBody';
import { themedStyles } from '@/ui/theme/themedStyles';
import { AppModal } from './AppModal';
import { SheetHeader, type SheetHeaderProps } from './SheetHeader';
import { useLeavingModal } from './useLeavingModal';

export interface BottomSheetHandle {
  /** Closes the sheet, and calls `then` when the sheet has left the screen. */
  close(then?: () => void): void;
}

export interface BottomSheetProps extends SheetHeaderProps {
  ref?: Ref<BottomSheetHandle>;
  isOpen: boolean;
  /**
   * Called for the close button and for the system's back button. The caller has to set `isOpen` to false.
   */
  onClose: () => void;
  children?: ReactNode;
  /** On the desktop, a wide window shows a centred dialog instead of the sheet. */
  preferDialogOnWeb?: boolean;
  /** See `DesktopDialog`. */
  staysOpen?: boolean;
  /** Gets the focus when the desktop's dialog opens, instead of the close button. */
  initialFocusRef?: RefObject<object | null>;
  avoidKeyboard?: boolean;
  /** False for children that scroll by themselves. The body then has no padding either. */
  scrolls?: boolean;
  bodyBackgroundColor?: string;
  /** Stays in view below the children. */
  footer?: ReactNode;
  /** Shown on top of the body, such as a toast. The screen's own toast would be hidden behind the sheet. */
  overlay?: ReactNode;
  /** Gets the screen reader's focus when the sheet closes. */
  returnFocusRef?: RefObject<object | null>;
}

/** Slides up from the lower edge and covers the whole screen. */
export function BottomSheet(props: BottomSheetProps) {
  const { width } = useWindowDimensions();
  const fitsDialog = surface === 'desktop' && !!props.preferDialogOnWeb && width >= 768;
  const [isDialog, setIsDialog] = useState(fitsDialog);
  // An open sheet never changes into a dialog, or a dialog into a sheet, because the fields would lose
  // their text.
  if (isDialog !== fitsDialog && !props.isOpen) setIsDialog(fitsDialog);
  return isDialog ? <SheetDialog {...props} /> : <FullScreenSheet {...props} />;
}

function SheetDialog(props: BottomSheetProps) {
  const { ref, isOpen, onClose, title, initialFocusRef, returnFocusRef, children } = props;
  const { headerLeft, headerRight } = props;
  useImperativeHandle(ref, () => ({
    close: (then) => {
      onClose();
      if (then) setTimeout(then);
    },
  }));
  if (!isOpen) return null;
  return (
    <DesktopDialog
      steady
      title={title ?? ''}
      actions={
        <>
          {headerLeft}
          {headerRight}
        </>
      }
      onClose={onClose}
      initialFocusRef={initialFocusRef}
      returnFocusRef={returnFocusRef}
      scrolls={props.scrolls}
      footer={props.footer}
      staysOpen={props.staysOpen}
    >
      {children}
      {props.overlay}
    </DesktopDialog>
  );
}

function FullScreenSheet({ ref, returnFocusRef, ...sheet }: BottomSheetProps) {
  const { isOpen, onClose, title } = sheet;
  const { isPresent, onDismiss, close } = useLeavingModal(isOpen, onClose);
  const closeButtonRef = useRef<View>(null);
  useScreenReaderFocus(isOpen, closeButtonRef, returnFocusRef);

  useImperativeHandle(ref, () => ({ close }));

  // Without these, `SafeAreaProvider` would show nothing until it has measured the sheet.
  const initialMetrics = { insets: useSafeAreaInsets(), frame: useSafeAreaFrame() };
  if (!isPresent) return null;
  return (
    <AppModal
      visible={isOpen}
      animationType="slide"
      onClose={() => close()}
      onDismiss={onDismiss}
      aria-label={title}
    >
      <SafeAreaProvider initialMetrics={initialMetrics}>
        <SheetPage {...sheet} onClose={() => close()} closeButtonRef={closeButtonRef} />
      </SafeAreaProvider>
    </AppModal>
  );
}

interface SheetPageProps extends Omit<BottomSheetProps, 'ref' | 'returnFocusRef'> {
  closeButtonRef: RefObject<View | null>;
}

/**
 * While a sheet slides away, it keeps showing its last content, even if the caller has already removed the
 * content.
 */
const SheetPage = memo(DrawnSheetPage, (_, next) => !next.isOpen);

function DrawnSheetPage({
  children,
  avoidKeyboard,
  scrolls = true,
  bodyBackgroundColor,
  footer,
  overlay,
  ...header
}: SheetPageProps) {
  const styles = useStyles();
  return (
    <SafeAreaView style={styles.page}>
      <View accessibilityViewIsModal style={styles.page}>
        <SheetHeader {...header} />
        <PageBody
          avoidsKeyboard={avoidKeyboard}
          scrollProps={
            scrolls
              ? {
                  style: { backgroundColor: bodyBackgroundColor },
                  contentContainerStyle: styles.body,
                }
              : undefined
          }
          footer={footer}
          style={styles.page}
        >
          {children}
        </PageBody>
        {overlay}
      </View>
    </SafeAreaView>
  );
}

function useScreenReaderFocus(
  isOpen: boolean,
  closeButtonRef: RefObject<object | null>,
  returnFocusRef: RefObject<object | null> | undefined,
): void {
  useEffect(() => {
    if (!isOpen || !returnFocusRef) return;
    const frame = requestAnimationFrame(() => focusForScreenReader(closeButtonRef.current));
    return () => {
      cancelAnimationFrame(frame);
      requestAnimationFrame(() => focusForScreenReader(returnFocusRef.current));
    };
  }, [isOpen, closeButtonRef, returnFocusRef]);
}

const useStyles = themedStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.bg },
  body: { paddingHorizontal: 16, paddingBottom: 16 },
}));
