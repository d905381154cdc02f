const { getDefaultConfig } = require('expo/metro-config');
const { keepChatPageBundleFresh } = require('./scripts/lib/chatPageBundle.mjs');
const { buildIconFont } = require('./scripts/lib/iconFont.mjs');
const { buildPdfViewerBundle } = require('./scripts/lib/pdfViewerBundle.mjs');
const { buildShownTexts } = require('./scripts/lib/shownTexts.mjs');

keepChatPageBundleFresh();
buildPdfViewerBundle();
const iconFont = buildIconFont();
const shownTexts = buildShownTexts(process.env.EXPO_PUBLIC_SURFACE || 'phone');

// Guests load the whole app over a phone's network, so code that nobody imports is left out.
if (process.env.EXPO_PUBLIC_SURFACE === 'browser') {
  process.env.EXPO_UNSTABLE_METRO_OPTIMIZE_GRAPH = '1';
  process.env.EXPO_UNSTABLE_TREE_SHAKING = '1';
}

const config = getDefaultConfig(__dirname);

// The browser runs SQLite as WebAssembly.
config.resolver.assetExts.push('wasm');

// A bundle contains only the texts that its surface shows, and in a browser only the used icons. During
// development, everything is available.
config.resolver.resolveRequest = (context, name, platform) => {
  if (platform === 'web' && !context.dev && name.endsWith('/Ionicons.ttf')) {
    return { type: 'assetFiles', filePaths: [iconFont] };
  }
  const found = context.resolveRequest(context, name, platform);
  const shown = !context.dev && shownTexts.get(found.filePath);
  return shown ? { type: 'sourceFile', filePath: shown } : found;
};

// In a browser, a module runs when it is first used. Otherwise each start would run the modules of all screens.
// The bundle for guests leaves out unused code instead, and the bundler can't do both.
const { getTransformOptions } = config.transformer;
config.transformer.getTransformOptions = async (entries, options, ...more) =>
  options.platform === 'web' && process.env.EXPO_PUBLIC_SURFACE !== 'browser'
    ? { transform: { inlineRequires: true } }
    : getTransformOptions(entries, options, ...more);

// Ignores dist/, because other builds may be writing there.
config.resolver.blockList.push(/^dist$/);

// Settings are part of the built code, so other settings need other cached files.
config.cacheVersion = JSON.stringify(
  Object.entries(process.env)
    .filter(([name]) => name.startsWith('EXPO_PUBLIC_'))
    .sort(),
);

module.exports = config;
