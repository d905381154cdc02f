/** A phone's system itself keeps the focus inside a modal, and returns it afterwards. */
export const giveFocusBackTo = (_control: unknown): void => {};
export const isModalOpen = (): boolean => false;
