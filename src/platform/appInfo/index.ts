import app from '../../../app.json';

export interface AppInfo {
  version: string;
  /** The build's number, "0" where there is none. */
  build: string;
}

export const appInfo: AppInfo = { version: app.expo.version, build: '0' };
