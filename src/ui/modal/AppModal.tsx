import { type ComponentType, createContext, useContext } from 'react';
import type { ModalProps } from 'react-native';
import { Modal } from '@/platform/modal';

export interface AboveModalsProps {
  /** Closes the modal that contains this component. */
  closeModal(): void;
}

/**
 * A component that has to stay visible while a modal is open, such as the bubble of a call. Every modal
 * renders it, because the rest of the app is always below a modal.
 */
export const AboveModalsContext = createContext<ComponentType<AboveModalsProps> | null>(null);

interface Props extends Omit<ModalProps, 'onRequestClose'> {
  /** Called for the back button and for Escape. */
  onClose(): void;
}

/** The base of every sheet and dialog. It extends beneath the system's bars. */
export function AppModal({ onClose, children, ...modal }: Props) {
  const AboveModals = useContext(AboveModalsContext);
  return (
    <Modal statusBarTranslucent navigationBarTranslucent {...modal} onRequestClose={onClose}>
      {children}
      {AboveModals && <AboveModals closeModal={onClose} />}
    </Modal>
  );
}
