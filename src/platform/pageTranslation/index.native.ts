import type { ReactNode } from 'react';

/** Only browsers translate what the app shows. */
export const separateTexts = (children: ReactNode): ReactNode => children;

export const leaveUntranslated = (_element: object | null): void => {};
