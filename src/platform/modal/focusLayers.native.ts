/** A phone's system holds the focus in its modals, and gives it back. */
export const giveFocusBackTo = (_control: unknown): void => {};
export const isModalOpen = (): boolean => false;
