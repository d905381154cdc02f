import type { ReactNode } from 'react';
import { type ModalProps, StyleSheet, View } from 'react-native';
import { metrics } from '@/ui/theme/metrics';
import { AppModal } from './AppModal';

interface Props extends Pick<ModalProps, 'visible' | 'onShow' | 'onDismiss'> {
  /** For screen readers. */
  label: string;
  /** Called for the system's back button. */
  onRequestClose(): void;
  onPressBeside?(): void;
  children: ReactNode;
}

/** A modal that fades in above the dimmed screen. The children set their own position. */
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
        // A plain view instead of a button, so that the Tab key skips it.
        onStartShouldSetResponder={() => true}
        onResponderRelease={onPressBeside}
      />
      {children}
    </AppModal>
  );
}

const styles = StyleSheet.create({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: metrics.dialog.backdrop },
});
