/** A phone's system itself keeps the focus inside a modal, and returns it afterwards. */
export const giveFocusBackTo = (_control: unknown): void => {};
/** Always false, because only keyboard shortcuts ask for this, and a phone has none. */
export const isModalOpen = (): boolean => false;
