import type { ReactNode } from 'react';
import { type ModalProps, StyleSheet, View } from 'react-native';
import { AppModal } from './AppModal';

interface Props extends Pick<ModalProps, 'visible' | 'onShow' | 'onDismiss'> {
  /** For screen readers. */
  label: string;
  /** The system's back was pressed. */
  onRequestClose(): void;
  onPressBeside?(): void;
  children: ReactNode;
}

/** Fades in over the dimmed screen. Its children place themselves. */
export function DimmedModal({ label, onRequestClose, onPressBeside, children, ...modal }: Props) {
  return (
    <AppModal
      {...modal}
      transparent
      animationType="fade"
      onClose={onRequestClose}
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
    </AppModal>
  );
}

const styles = StyleSheet.create({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0, 0, 0, 0.4)' },
});
