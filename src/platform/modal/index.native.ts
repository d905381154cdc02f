export { Modal } from 'react-native';

/** True because a field that gets the focus while a modal is still closing opens no keyboard. */
export const leavingModalHoldsFocus = true;
