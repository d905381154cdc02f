const { copyFileSync, mkdirSync } = require('node:fs');
const { join } = require('node:path');
const { withAppDelegate, withDangerousMod, withMainApplication } = require('expo/config-plugins');
const insertCode = require('./insertCode');

const ON_IOS = `\
    ExpoFetchCustomExtension.setCustomURLSessionConfigurationProvider {
      let configuration = URLSessionConfiguration.default
      configuration.urlCache = nil
      return configuration
    }`;

/** The folder of `HttpClient.kt` in the Android project. */
const ANDROID_FOLDER = 'app/src/main/java/app/vantorel/http';

/**
 * Sets up the phones' HTTP libraries. Both get no cache for answers: it would store people's messages on
 * disk, even after a sign-out. `HttpClient.kt` also mends what Android's library does after a broken connection.
 */
module.exports = function withHttpClient(config) {
  const onIos = withAppDelegate(config, (delegate) => {
    insertCode(delegate, 'no-kept-answers', ON_IOS, /let delegate = ReactNativeDelegate\(\)/);
    return delegate;
  });
  const withCall = withMainApplication(onIos, (application) => {
    const importLine = 'import app.vantorel.http.setUpHttpClient';
    insertCode(application, 'http-client-import', importLine, /^import com\.facebook\.react\.R/);
    insertCode(application, 'http-client', '    setUpHttpClient()', /loadReactNative\(this\)/, 1);
    return application;
  });
  return withDangerousMod(withCall, [
    'android',
    (project) => {
      const folder = join(project.modRequest.platformProjectRoot, ANDROID_FOLDER);
      mkdirSync(folder, { recursive: true });
      copyFileSync(join(__dirname, 'HttpClient.kt'), join(folder, 'HttpClient.kt'));
      return project;
    },
  ]);
};
