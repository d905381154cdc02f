const { getDefaultConfig } = require('expo/metro-config');
const { keepChatPageBundleFresh } = require('./scripts/lib/chatPageBundle.mjs');
const { buildIconFont } = require('./scripts/lib/iconFont.mjs');
const { buildPdfViewerBundle } = require('./scripts/lib/pdfViewerBundle.mjs');

keepChatPageBundleFresh();
buildPdfViewerBundle();
const iconFont = buildIconFont();

const config = getDefaultConfig(__dirname);

// The browser runs SQLite as WebAssembly.
config.resolver.assetExts.push('wasm');

// A browser fetches the icons over the network. While somebody develops, any may still be named.
config.resolver.resolveRequest = (context, name, platform) =>
  platform === 'web' && !context.dev && name.endsWith('/Ionicons.ttf')
    ? { type: 'assetFiles', filePaths: [iconFont] }
    : context.resolveRequest(context, name, platform);

// Other builds write there meanwhile, and none of it is a source.
config.resolver.blockList.push(/^dist$/);

// Settings are written into the code as it is built: other settings need other cached files.
config.cacheVersion = JSON.stringify(
  Object.entries(process.env)
    .filter(([name]) => name.startsWith('EXPO_PUBLIC_'))
    .sort(),
);

module.exports = config;
