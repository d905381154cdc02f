/*
 * Turns the platform and the name that a device reports into a label and an icon.
 */
import type { TFunction } from 'i18next';
import type { ProfileDevice } from '@/model/account/profileDevice';

/** Devices report English names. Known kinds of devices are shown with a translated name. */
export function displayDeviceName(device: Pick<ProfileDevice, 'platform' | 'name'>, t: TFunction) {
  const platform = device.platform.toLowerCase();
  const name = device.name.trim().toLowerCase();
  // One match is enough: the name 'Vantorel Desktop' on 'linux' gives the desktop app.
  const is = (ownName: string, ...platforms: string[]) =>
    name === ownName || platforms.includes(platform);

  if (is('ios app', 'ios')) return t('device_name_ios');
  if (is('android app', 'android')) return t('device_name_android');
  // This comes before the computers, because a browser may report the platform it runs on: 'macos'
  // with 'Some Browser' is a desktop browser, not the Mac app.
  if (platform === 'web' || name.endsWith('browser')) {
    return t(
      name.includes('mobile') ? 'device_name_mobile_browser' : 'device_name_desktop_browser',
    );
  }
  if (is('mac desktop', 'macos', 'darwin')) return t('device_name_mac_desktop');
  if (is('windows desktop', 'windows', 'win32')) return t('device_name_windows_desktop');
  if (is('vantorel desktop', 'desktop')) return t('device_name_desktop_app');
  // An unknown device keeps its own name. If that is blank, the platform is shown as it was
  // reported.
  return device.name.trim() || device.platform;
}

const COMPUTERS = ['macos', 'darwin', 'windows', 'win32', 'desktop'];

export function platformIconName(platform: string) {
  if (platform === 'ios' || platform === 'android') return 'phone-portrait-outline';
  return COMPUTERS.includes(platform) ? 'laptop-outline' : 'globe-outline';
}
