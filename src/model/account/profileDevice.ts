/** A phone, browser or desktop app that is signed in to the account. */
export interface ProfileDevice {
  id: string;
  /** "ios", "android", "web", "macos", "darwin", "windows", "win32", "desktop" … */
  platform: string;
  name: string;
  /** The device that asks. */
  current: boolean;
  /** ISO time. */
  lastActiveAt: string;
}
