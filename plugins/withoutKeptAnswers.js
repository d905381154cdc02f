const {
  CodeGenerator: { mergeContents },
  withAppDelegate,
  withMainApplication,
} = require('expo/config-plugins');

const ON_IOS = `\
    ExpoFetchCustomExtension.setCustomURLSessionConfigurationProvider {
      let configuration = URLSessionConfiguration.default
      configuration.urlCache = nil
      return configuration
    }`;

const ON_ANDROID = `\
    OkHttpClientProvider.setOkHttpClientFactory { OkHttpClientProvider.createClientBuilder().build() }`;

const ANDROID_IMPORT = 'import com.facebook.react.modules.network.OkHttpClientProvider';

/** Puts code before the line that the anchor finds. */
const insert = (project, tag, newSrc, anchor) => {
  const src = project.modResults.contents;
  const merged = mergeContents({ tag, src, newSrc, anchor, offset: 0, comment: '//' });
  project.modResults.contents = merged.contents;
};

/** By themselves phones keep the service's answers, with people's messages, on disk beyond a sign-out. */
module.exports = function withoutKeptAnswers(config) {
  const onIos = withAppDelegate(config, (delegate) => {
    insert(delegate, 'no-kept-answers', ON_IOS, /let delegate = ReactNativeDelegate\(\)/);
    return delegate;
  });
  return withMainApplication(onIos, (application) => {
    insert(application, 'requests-import', ANDROID_IMPORT, /^import com\.facebook\.react\.R/);
    insert(application, 'no-kept-answers', ON_ANDROID, /loadReactNative\(this\)/);
    return application;
  });
};
