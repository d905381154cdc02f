import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { buildSync } from 'esbuild';
import { NEWER_WEB_VIEWS } from './generated.mjs';
import { root } from './run.mjs';

const SCRIPTS = '/_expo/static/js/web/';

/** Makes the page of an exported app open its database while the browser is still parsing the app. */
export function startDatabaseEarly(folder) {
  const worker = readdirSync(folder + SCRIPTS).find((file) => file.startsWith('sqliteWorker-'));
  const { outputFiles } = buildSync({
    absWorkingDir: root,
    entryPoints: ['src/storage/database/openAhead.ts'],
    globalName: 'databaseStart',
    bundle: true,
    minify: true,
    target: NEWER_WEB_VIEWS,
    write: false,
  });
  const script = `${outputFiles[0].text}databaseStart.openAhead("${SCRIPTS}${worker}")`;
  const page = `${folder}/index.html`;
  const html = readFileSync(page, 'utf8');
  writeFileSync(
    page,
    html.replace('</head>', () => `<script>${script}</script></head>`),
  );
}
