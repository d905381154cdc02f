import { readFileSync, watch } from 'node:fs';
import path from 'node:path';
import { buildSync } from 'esbuild';
import { OLDEST_WEB_VIEWS, writeGenerated } from './generated.mjs';
import { root } from './run.mjs';

const bundleFile = path.join(root, 'src/chat-page/pageBundle.generated.js');
const mathsFile = path.join(root, 'node_modules/temml/dist/temml.min.js');

/** Writes the page's scripts and style sheet as the texts of a module; gives the folders of its sources. */
function buildChatPageBundle() {
  const { outputFiles, metafile } = buildSync({
    absWorkingDir: root,
    entryPoints: {
      script: 'src/chat-page/page/main.ts',
      sheet: 'src/chat-page/page/styles/index.css',
    },
    alias: {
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
    logLevel: 'error',
  });
  const built = (name) => outputFiles.find((file) => file.path.endsWith(name)).text;
  const source = Object.entries({
    script: built('script.js'),
    sheet: built('sheet.css'),
    mathsScript: readFileSync(mathsFile, 'utf8'),
  })
    .map(([name, text]) => `export const ${name} = ${JSON.stringify(text)};\n`)
    .join('');

  writeGenerated(bundleFile, source);
  const own = Object.keys(metafile.inputs).filter((file) => file.startsWith('src/'));
  return new Set(own.map((file) => path.join(root, path.dirname(file))));
}

/**
 * Builds the conversation page now, and again after each edit for as long as the calling tool runs.
 * Every tool that loads the app calls this from its configuration, so the page is never stale.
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
    } catch {
      // The bundler has printed what is wrong; the next edit tries again.
    }
  };
  build();
}
