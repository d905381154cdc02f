export { Modal } from 'react-native';

/**
 * On a phone, a field that gets the focus while a modal is still closing opens no keyboard. So wait until
 * the modal has closed.
 */
export const closingModalKeepsFocus = true;
