/** What the template, JPush and the camera's video recording ask for, and the app never uses. */
const UNUSED_PERMISSIONS = [
  'ACCESS_BACKGROUND_LOCATION',
  'ACCESS_COARSE_LOCATION',
  'ACCESS_FINE_LOCATION',
  'GET_TASKS',
  'READ_PHONE_STATE',
  'RECORD_AUDIO',
  'SYSTEM_ALERT_WINDOW',
];

/** Adds to app.json what comes from the environment or needs a word of explanation. */
module.exports = ({ config }) => ({
  ...config,
  android: {
    ...config.android,
    // Without it Android's own push service gives the app no token.
    googleServicesFile: process.env.EXPO_PUBLIC_GOOGLE_SERVICES_FILE || undefined,
    blockedPermissions: UNUSED_PERMISSIONS.map((name) => `android.permission.${name}`),
  },
  ios: {
    ...config.ios,
    // The stacks' screens colour the status bar. React Native's own `StatusBar` then fails on iOS.
    infoPlist: { ...config.ios.infoPlist, UIViewControllerBasedStatusBarAppearance: true },
  },
});
