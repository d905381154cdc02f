import { readFileSync, watch } from 'node:fs';
import path from 'node:path';
import { buildSync } from 'esbuild';
import { writeGenerated } from './generated.mjs';
import { root } from './run.mjs';

const bundleFile = path.join(root, 'src/chat-page/pageBundle.generated.js');
const mathsFile = path.join(root, 'node_modules/temml/dist/temml.min.js');

/**
 * The page must run in these old web views: phones with Android 8 are still in use, and many never get a
 * newer one.
 */
const OLDEST_WEB_VIEWS = ['chrome80', 'safari16.4'];
/**
 * Rules and declarations that the compiler leaves as they are, although the oldest web view ignores them. The
 * oldest web view ignores `:has` too, but `:has` is allowed: the page must also work without the rules that
 * use it.
 */
const TOO_NEW =
  /:(?:is|where)\(|color-mix\(|\d[dls]v[hw]\b|(?:margin|padding)-(?:block|inline):|display:flex[^}]*[;{]gap:/;

/** Writes the page's scripts and style sheet as texts in a module. Returns the folders of its sources. */
function buildChatPageBundle() {
  const { outputFiles, metafile } = buildSync({
    absWorkingDir: root,
    entryPoints: {
      script: 'src/chat-page/page/main.ts',
      sheet: 'src/chat-page/page/styles/index.css',
    },
    alias: {
      // The library for formulas stays out of the script, and is added as `mathsScript` below.
      temml: './src/chat-page/page/markdown/temmlOnDemand.ts',
      'temml/dist': './node_modules/temml/dist',
    },
    outdir: 'page',
    bundle: true,
    minify: true,
    target: OLDEST_WEB_VIEWS,
    loader: { '.woff2': 'dataurl' },
    metafile: true,
    write: false,
    logLevel: 'silent',
  });
  const built = (name) => outputFiles.find((file) => file.path.endsWith(name)).text;
  const sheet = built('sheet.css');
  const tooNew = TOO_NEW.exec(sheet);
  if (tooNew) throw new Error(`${OLDEST_WEB_VIEWS[0]} does not know "${tooNew[0]}".`);
  const source = Object.entries({
    script: built('script.js'),
    sheet,
    mathsScript: readFileSync(mathsFile, 'utf8'),
  })
    .map(([name, text]) => `export const ${name} = ${JSON.stringify(text)};\n`)
    .join('');

  writeGenerated(bundleFile, source);
  const own = Object.keys(metafile.inputs).filter((file) => file.startsWith('src/'));
  return new Set(own.map((file) => path.join(root, path.dirname(file))));
}

/**
 * Builds the conversation's page now, and again after each edit while the calling tool is running.
 * Every tool that loads the app calls this in its configuration, so the page is always up to date.
 */
export function keepChatPageBundleFresh() {
  const watched = new Set();
  let timer;

  const build = () => {
    for (const folder of buildChatPageBundle()) {
      if (watched.has(folder)) continue;
      watched.add(folder);
      watch(folder, { persistent: false }, () => {
        clearTimeout(timer);
        timer = setTimeout(rebuild, 50).unref();
      });
    }
  };
  const rebuild = () => {
    try {
      build();
    } catch ({ message }) {
      // The page is built again after the next edit.
      console.error(message);
    }
  };
  build();
}
