import { type ComponentType, createContext, useContext } from 'react';
import type { ModalProps } from 'react-native';
import { Modal } from '@/platform/modal';

export interface AboveModalsProps {
  /** Asks the modal around it to go. */
  closeModal(): void;
}

/** Nothing of the app can lie over a modal, so each one draws what must stay in sight. */
export const AboveModalsContext = createContext<ComponentType<AboveModalsProps> | null>(null);

interface Props extends Omit<ModalProps, 'onRequestClose'> {
  /** For the back button and Escape. */
  onClose(): void;
}

/** The ground of every sheet and dialog. It reaches under the system's bars. */
export function AppModal({ onClose, children, ...modal }: Props) {
  const InSight = useContext(AboveModalsContext);
  return (
    <Modal statusBarTranslucent navigationBarTranslucent {...modal} onRequestClose={onClose}>
      {children}
      {InSight && <InSight closeModal={onClose} />}
    </Modal>
  );
}
