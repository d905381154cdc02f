const { withAppBuildGradle } = require('expo/config-plugins');

/** On Android, JPush reads its key and channel from the manifest. Without them, the build fails. */
module.exports = function withJPush(config) {
  const appKey = process.env.EXPO_PUBLIC_JPUSH_APP_KEY ?? '';
  if (!/^([0-9a-f]{24})?$/.test(appKey)) {
    throw new Error('EXPO_PUBLIC_JPUSH_APP_KEY must be 24 lower-case hexadecimal digits.');
  }
  const line = `        manifestPlaceholders += [JPUSH_APPKEY: "${appKey}", JPUSH_CHANNEL: "official"]`;

  return withAppBuildGradle(config, (gradle) => {
    gradle.modResults.contents = gradle.modResults.contents
      .replace(/^.*JPUSH_APPKEY.*\n/m, '')
      .replace(/defaultConfig \{\n/, (opening) => `${opening}${line}\n`);
    return gradle;
  });
};
