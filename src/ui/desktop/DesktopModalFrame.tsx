/*
 * Draws a dialog box over a backdrop and keeps the focus handling and the ways to close it in one
 * place. It is open while mounted and holds no state: Escape and a press on the backdrop only call
 * the caller's callbacks, and neither does so while `suspended` is set.
 */
import type { ReactNode, RefObject } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Modal } from '@/platform/modal';
import { useWebModalFocus } from '@/ui/modal/useModalFocus';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';

export interface DesktopModalFrameProps {
  /** For screen readers. */
  label: string;
  /**
   * Goes to both the dialog box and the focus hook, so the hook works on the element that holds
   * the children.
   */
  frameRef: RefObject<View | null>;
  initialFocusRef?: RefObject<object | null>;
  returnFocusRef?: RefObject<object | null>;
  suspended?: boolean;
  onEscape(): void;
  onPressBeside(): void;
  style: StyleProp<ViewStyle>;
  testID?: string;
  children: ReactNode;
}

/** The frame of every modal on the desktop. */
export function DesktopModalFrame({ label, frameRef, ...props }: DesktopModalFrameProps) {
  const { suspended = false, initialFocusRef, returnFocusRef } = props;
  const styles = useStyles();
  useWebModalFocus({
    visible: true,
    containerRef: frameRef,
    initialFocusRef,
    returnFocusRef,
  });
  // The backdrop has to claim the responder at the start of a press, or its release handler
  // wouldn't run. It is a sibling of the dialog box, not its parent, so presses inside the box
  // don't reach it.
  return (
    <Modal transparent role="none" onRequestClose={() => !suspended && props.onEscape()}>
      <View style={styles.layer}>
        <View
          aria-hidden
          style={styles.backdrop}
          onStartShouldSetResponder={() => true}
          onResponderRelease={() => !suspended && props.onPressBeside()}
        />
        <View
          ref={frameRef}
          role="dialog"
          aria-modal
          aria-label={label}
          style={[styles.frame, props.style]}
          testID={props.testID}
        >
          {props.children}
        </View>
      </View>
    </Modal>
  );
}

/**
 * The layer's padding keeps the box off the window's edges: in a window 800 wide, 752 remain. The
 * caller's style comes after `frame` and can replace its `maxWidth`.
 */
const useStyles = themedStyles((colors) => ({
  layer: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: metrics.dialog.backdrop },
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
