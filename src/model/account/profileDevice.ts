/** A phone, browser or desktop app that is signed in to the account. */
export interface ProfileDevice {
  id: string;
  /** "ios", "android", "web", "macos", "darwin", "windows", "win32", "desktop" … */
  platform: string;
  name: string;
  /** True for the device that asks for the list. */
  current: boolean;
  /** ISO time. */
  lastActiveAt: string;
}
