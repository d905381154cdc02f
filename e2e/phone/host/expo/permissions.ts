export const REFUSED = { status: 'denied', granted: false, canAskAgain: false, expires: 'never' };
/** The person allows everything, unless a test says otherwise. */
export const GRANTED = { status: 'granted', granted: true, canAskAgain: true, expires: 'never' };
