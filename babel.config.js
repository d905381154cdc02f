module.exports = (api) => {
  const isWeb = api.caller((caller) => caller?.platform === 'web');
  return {
    presets: [['babel-preset-expo', { worklets: !isWeb }]],
    plugins: isWeb
      ? [
          // A browser has only one JavaScript runtime, and so doesn't need the source of functions for the
          // other one.
          ['react-native-worklets/plugin', { omitNativeOnlyData: true }],
          // Chrome 80 doesn't know `??=` and `||=`.
          '@babel/plugin-transform-logical-assignment-operators',
        ]
      : [],
  };
};
