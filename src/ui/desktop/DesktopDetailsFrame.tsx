import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { Modal, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useEscapeKey, useReturnedFocus, useWebModalFocus } from '@/ui/modal/useModalFocus';
import { focusWebModal } from '@/ui/modal/webModalFocus';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Size {
  width: number;
  height: number;
}

interface Props {
  /** For screen readers; the content has its own title. */
  label: string;
  /** What the content would like in this window. It never gets more than fits. */
  sizeIn(window: Size): Size;
  /** The page that the content shows. With another one the focus would be lost. */
  page?: string;
  /** Another dialog lies above this one. */
  suspended?: boolean;
  returnFocusRef?: RefObject<object | null>;
  onEscape(): void;
  onPressBeside(): void;
  children: ReactNode;
  testID?: string;
}

/** A window in the window, for content with a header of its own. It is open while it is mounted. */
export function DesktopDetailsFrame({ label, sizeIn, page, suspended = false, ...props }: Props) {
  const styles = useStyles();
  const frame = useRef<View>(null);
  const shownPage = useRef(page);
  useEffect(() => {
    if (shownPage.current !== page) focusWebModal(frame.current);
    shownPage.current = page;
  }, [page]);
  useEscapeKey(!suspended, props.onEscape, { includeEditable: true });
  useReturnedFocus();
  useWebModalFocus({
    visible: true,
    containerRef: frame,
    returnFocusRef: props.returnFocusRef,
    suspended,
  });
  return (
    <Modal transparent animationType="none">
      <View style={styles.layer}>
        <View
          aria-hidden
          style={styles.backdrop}
          onStartShouldSetResponder={() => true}
          onResponderRelease={() => !suspended && props.onPressBeside()}
        />
        <View
          ref={frame}
          role="dialog"
          aria-modal
          aria-label={label}
          style={[styles.frame, sizeIn(useWindowDimensions())]}
          testID={props.testID}
        >
          {props.children}
        </View>
      </View>
    </Modal>
  );
}

const useStyles = themedStyles((colors) => ({
  layer: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0, 0, 0, 0.24)' },
  frame: {
    maxWidth: '100%',
    maxHeight: '100%',
    borderWidth: 1,
    borderRadius: 12,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors.bg,
    overflow: 'hidden',
    boxShadow: '0px 12px 40px rgba(0, 0, 0, 0.16)',
  },
}));
