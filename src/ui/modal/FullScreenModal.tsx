import type { ReactNode } from 'react';
import { AppModal } from './AppModal';

interface Props {
  /** For the back button and Escape. */
  onClose: () => void;
  children: ReactNode;
}

/** Fades in over the whole screen, the system's bars included, and stays while it is mounted. */
export function FullScreenModal({ onClose, children }: Props) {
  return (
    <AppModal animationType="fade" onClose={onClose}>
      {children}
    </AppModal>
  );
}
