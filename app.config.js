/** What the template and JPush ask for, and the app never uses. */
const UNUSED_PERMISSIONS = [
  'ACCESS_BACKGROUND_LOCATION',
  'ACCESS_COARSE_LOCATION',
  'ACCESS_FINE_LOCATION',
  'GET_TASKS',
  'READ_PHONE_STATE',
  'SYSTEM_ALERT_WINDOW',
];

/** An app takes updates over the air only when it can check who has signed them. */
function updates() {
  const url = process.env.EXPO_PUBLIC_UPDATES_URL;
  const codeSigningCertificate = process.env.EXPO_PUBLIC_UPDATES_CERTIFICATE;
  // The app asks by itself, once it has started.
  const checkAutomatically = 'NEVER';
  if (!url || !codeSigningCertificate) return { enabled: false, checkAutomatically };
  const codeSigningMetadata = { keyid: 'main', alg: 'rsa-v1_5-sha256' };
  return { url, checkAutomatically, codeSigningCertificate, codeSigningMetadata };
}

/** Adds to app.json what comes from the environment or needs a word of explanation. */
module.exports = ({ config }) => ({
  ...config,
  updates: updates(),
  // An update reaches only the installed apps of its own version, whose native code it fits.
  runtimeVersion: config.version,
  // From these an update's manifest is named before its code runs.
  extra: {
    ...config.extra,
    deliveryVersion: process.env.EXPO_PUBLIC_DELIVERY_VERSION || '',
    otaVersionSuffix: process.env.EXPO_PUBLIC_OTA_VERSION_SUFFIX || '',
  },
  android: {
    ...config.android,
    // Without it Android's own push service gives the app no token.
    googleServicesFile: process.env.EXPO_PUBLIC_GOOGLE_SERVICES_FILE || undefined,
    blockedPermissions: UNUSED_PERMISSIONS.map((name) => `android.permission.${name}`),
  },
  ios: {
    ...config.ios,
    infoPlist: {
      ...config.ios.infoPlist,
      // The stacks' screens colour the status bar. React Native's own `StatusBar` then fails on iOS.
      UIViewControllerBasedStatusBarAppearance: true,
      // In these languages iOS writes its own words inside the app, such as "Paste".
      CFBundleDevelopmentRegion: 'zh-Hans',
      CFBundleLocalizations: ['zh-Hans', 'en'],
      CFBundleAllowMixedLocalizations: true,
    },
  },
});
