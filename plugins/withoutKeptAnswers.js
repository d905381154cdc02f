const {
  CodeGenerator: { mergeContents },
  withAppDelegate,
} = require('expo/config-plugins');

const KEEP_NOTHING = `\
    ExpoFetchCustomExtension.setCustomURLSessionConfigurationProvider {
      let configuration = URLSessionConfiguration.default
      configuration.urlCache = nil
      return configuration
    }`;

/** An iPhone would keep the service's answers, with people's messages, on its disk beyond a sign-out. */
module.exports = function withoutKeptAnswers(config) {
  return withAppDelegate(config, (delegate) => {
    const { contents } = mergeContents({
      tag: 'no-kept-answers',
      src: delegate.modResults.contents,
      newSrc: KEEP_NOTHING,
      anchor: /let delegate = ReactNativeDelegate\(\)/,
      offset: 0,
      comment: '//',
    });
    delegate.modResults.contents = contents;
    return delegate;
  });
};
