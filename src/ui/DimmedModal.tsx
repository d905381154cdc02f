import type { ReactNode } from 'react';
import { Modal, type ModalProps, StyleSheet, View } from 'react-native';
import { useRequestClose } from './useModalFocus';

interface Props extends Pick<ModalProps, 'visible' | 'onShow' | 'onDismiss'> {
  /** For screen readers. */
  label: string;
  /** The system's back was pressed. */
  onRequestClose(): void;
  onPressBeside?(): void;
  children: ReactNode;
}

/** Fades in over the dimmed screen. Its children place themselves. */
export function DimmedModal({ label, visible = true, onPressBeside, children, ...modal }: Props) {
  const requestClose = useRequestClose(visible, modal.onRequestClose);
  return (
    <Modal
      {...modal}
      transparent
      visible={visible}
      animationType="fade"
      onRequestClose={requestClose}
      statusBarTranslucent
      navigationBarTranslucent
      aria-label={label}
    >
      <View
        aria-hidden
        style={styles.backdrop}
        // A plain view, so that the keyboard never lands on it.
        onStartShouldSetResponder={() => true}
        onResponderRelease={onPressBeside}
      />
      {children}
    </Modal>
  );
}

const styles = StyleSheet.create({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0, 0, 0, 0.4)' },
});
