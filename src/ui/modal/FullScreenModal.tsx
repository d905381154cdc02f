import type { ReactNode } from 'react';
import { useClosedByNavigation } from '@/ui/frame/useClosedByNavigation';
import { AppModal } from './AppModal';

interface Props {
  /** Called for the back button and for Escape. */
  onClose: () => void;
  children: ReactNode;
}

/** Covers the whole screen, including the system's bars, while it is mounted. */
export function FullScreenModal({ onClose, children }: Props) {
  useClosedByNavigation({ close: onClose });
  return (
    <AppModal animationType="fade" onClose={onClose}>
      {children}
    </AppModal>
  );
}
