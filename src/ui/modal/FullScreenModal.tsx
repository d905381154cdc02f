import type { ReactNode } from 'react';
import { AppModal } from './AppModal';

interface Props {
  /** Called for the back button and for Escape. */
  onClose: () => void;
  children: ReactNode;
}

/** Covers the whole screen, including the system's bars, while it is mounted. */
export function FullScreenModal({ onClose, children }: Props) {
  return (
    <AppModal animationType="fade" onClose={onClose}>
      {children}
    </AppModal>
  );
}
