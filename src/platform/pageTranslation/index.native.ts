import type { ReactNode } from 'react';

/** Only browsers translate what the app shows. */
export const separateTexts = (children: ReactNode): ReactNode => children;
