/** Does nothing, because a phone's screen has neither a page title nor a referrer. */
export const declarePrivatePage = (_title: string) => (): void => {};

export const declareLanguage = (_language: string): void => {};

export const declareColorScheme = (_scheme: 'light' | 'dark'): void => {};
