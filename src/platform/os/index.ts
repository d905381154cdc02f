export type Os = 'android' | 'ios';

/**
 * The kind of phone that the app runs on. A phone build that is opened in a browser counts as an Android
 * phone.
 */
export const os: Os = 'android';

/**
 * Where the code really runs. This is also sent to the service, which refuses a phone's build if it is too
 * old.
 */
export const runtimePlatform: Os | 'web' = 'web';
