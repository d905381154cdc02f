import type { ReactNode } from 'react';
import { Modal } from 'react-native';
import { AboveSheets } from './AboveSheets';
import { useRequestClose } from './useModalFocus';

interface Props {
  /** For the back button and Escape. */
  onClose: () => void;
  children: ReactNode;
}

/** Fades in over the whole screen, the system's bars included, and stays while it is mounted. */
export function FullScreenModal({ onClose, children }: Props) {
  return (
    <Modal
      animationType="fade"
      onRequestClose={useRequestClose(true, onClose)}
      statusBarTranslucent
      navigationBarTranslucent
    >
      {children}
      <AboveSheets closeSheet={onClose} />
    </Modal>
  );
}
