import { type ComponentType, createContext, useContext } from 'react';
import type { ModalProps } from 'react-native';
import { Modal } from '@/platform/modal';
import { useRequestClose } from './useModalFocus';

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
export function AppModal({ visible = true, onClose, children, ...modal }: Props) {
  const InSight = useContext(AboveModalsContext);
  const requestClose = useRequestClose(visible, onClose);
  return (
    <Modal
      statusBarTranslucent
      navigationBarTranslucent
      {...modal}
      visible={visible}
      onRequestClose={requestClose}
    >
      {children}
      {InSight && <InSight closeModal={onClose} />}
    </Modal>
  );
}
