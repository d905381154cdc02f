/** The person of this phone allows everything. */
export const GRANTED = { status: 'granted', granted: true, canAskAgain: true, expires: 'never' };
