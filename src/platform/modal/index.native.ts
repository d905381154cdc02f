export { Modal } from 'react-native';

/** A field that is focused beneath a modal on its way out gets no keyboard. */
export const leavingModalHoldsFocus = true;
