import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { buildSync } from 'esbuild';
import { NEWER_WEB_VIEWS, writeGenerated } from './generated.mjs';
import { root } from './run.mjs';

/**
 * The files that pdf.js loads when a document needs them: character maps for Chinese, Japanese and
 * Korean, two fonts that no device has, and decoders for scanned pages.
 */
const RESOURCES = {
  cmaps: /\.bcmap$/,
  standard_fonts: /^Foxit(Symbol|Dingbats)\.pfb$/,
  wasm: /^(jbig2|openjpeg)\.wasm$/,
};

/** Writes the PDF viewer's script, with everything that it needs, as a text in a module. */
export function buildPdfViewerBundle() {
  const resources = Object.entries(RESOURCES).flatMap(([name, wanted]) => {
    const folder = path.join(root, 'node_modules/pdfjs-dist', name);
    const files = readdirSync(folder).filter((file) => wanted.test(file));
    return files.map((file) => [file, readFileSync(path.join(folder, file), 'base64')]);
  });
  const { outputFiles } = buildSync({
    absWorkingDir: root,
    entryPoints: ['src/files/preview/pdf/viewer.ts'],
    define: { PDF_RESOURCES: JSON.stringify(Object.fromEntries(resources)) },
    bundle: true,
    minify: true,
    target: NEWER_WEB_VIEWS,
    write: false,
    logLevel: 'error',
  });
  writeGenerated(
    path.join(root, 'src/files/preview/pdf/viewerBundle.generated.js'),
    `export const script = ${JSON.stringify(outputFiles[0].text)};\n`,
  );
}
