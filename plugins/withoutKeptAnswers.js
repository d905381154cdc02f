const { withAppDelegate, withMainApplication } = require('expo/config-plugins');
const insertCode = require('./insertCode');

const ON_IOS = `\
    ExpoFetchCustomExtension.setCustomURLSessionConfigurationProvider {
      let configuration = URLSessionConfiguration.default
      configuration.urlCache = nil
      return configuration
    }`;

const ON_ANDROID = `\
    OkHttpClientProvider.setOkHttpClientFactory { OkHttpClientProvider.createClientBuilder().build() }`;

const ANDROID_IMPORT = 'import com.facebook.react.modules.network.OkHttpClientProvider';

/**
 * Turns off the phones' cache for HTTP answers. It would store people's messages on disk, even after a
 * sign-out.
 */
module.exports = function withoutKeptAnswers(config) {
  const onIos = withAppDelegate(config, (delegate) => {
    insertCode(delegate, 'no-kept-answers', ON_IOS, /let delegate = ReactNativeDelegate\(\)/);
    return delegate;
  });
  return withMainApplication(onIos, (application) => {
    insertCode(application, 'requests-import', ANDROID_IMPORT, /^import com\.facebook\.react\.R/);
    insertCode(application, 'no-kept-answers', ON_ANDROID, /loadReactNative\(this\)/);
    return application;
  });
};
