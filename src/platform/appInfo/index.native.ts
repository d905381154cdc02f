import { nativeApplicationVersion, nativeBuildVersion } from 'expo-application';
import app from '../../../app.json';
import type { AppInfo } from '.';

export const appInfo: AppInfo = {
  version: nativeApplicationVersion ?? app.expo.version,
  configuredVersion: app.expo.version,
  build: nativeBuildVersion ?? '0',
};
