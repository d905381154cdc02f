import app from '../../../app.json';

export interface AppInfo {
  /** The version of the installed package. */
  version: string;
  /**
   * The version in the configuration of the running code. It can be newer than the package, because the code
   * is also updated over the air.
   */
  configuredVersion: string;
  /** The build's number, "0" where there is none. */
  build: string;
}

export const appInfo: AppInfo = {
  version: app.expo.version,
  configuredVersion: app.expo.version,
  build: '0',
};
