export type Os = 'android' | 'ios';

/**
 * The kind of phone the app runs on. A phone build opened in a browser is still the phone, and
 * there it is an Android one: nothing but `platform/` ever asks for "web".
 */
export const os: Os = 'android';

/** What the service is told the app runs on; it holds a phone to the oldest build it still serves. */
export const runtimePlatform: Os | 'web' = 'web';
