import app from '../../../app.json';

export interface AppInfo {
  /** The version of the installed package. */
  version: string;
  /** That which the running code was built as. */
  configuredVersion: string;
  /** The build's number, "0" where there is none. */
  build: string;
}

export const appInfo: AppInfo = {
  version: app.expo.version,
  configuredVersion: app.expo.version,
  build: '0',
};
