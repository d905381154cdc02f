const { getDefaultConfig } = require('expo/metro-config');
const { keepChatPageBundleFresh } = require('./scripts/lib/chatPageBundle.mjs');
const { buildPdfViewerBundle } = require('./scripts/lib/pdfViewerBundle.mjs');

keepChatPageBundleFresh();
buildPdfViewerBundle();

const config = getDefaultConfig(__dirname);

// The browser runs SQLite as WebAssembly.
config.resolver.assetExts.push('wasm');

// Other builds write there meanwhile, and none of it is a source.
config.resolver.blockList.push(/^dist$/);

// Settings are written into the code as it is built: other settings need other cached files.
config.cacheVersion = JSON.stringify(
  Object.entries(process.env)
    .filter(([name]) => name.startsWith('EXPO_PUBLIC_'))
    .sort(),
);

module.exports = config;
