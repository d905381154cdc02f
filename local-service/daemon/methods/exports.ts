import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { type Zippable, zipSync } from 'fflate';
import { textPdf } from '../../demo/textPdf';
import { MachineError } from '../../errors';
import { archivesOf } from '../admitViewer';
import type { Files } from '../files';
import type { Methods } from '../method';

/**
 * All files in a zip get this time. An unchanged folder then always produces the same zip, which is not
 * stored twice.
 */
const SAME_TIME = new Date(2000, 0);

/** Files that the machine creates from other files. */
export const exportMethods: Methods = {
  'fs.archive.zip': async ({ path }: { path: string }, { files }, caller) => {
    const folder = await files.locate(path);
    const name = basename(folder);
    const zip = zipSync({ [name]: await treeOf(folder) }, { mtime: SAME_TIME });
    return storeExport(files, `${archivesOf(caller)}/${name.replace(/\.zip$/i, '')}.zip`, zip);
  },

  'fs.export.markdown-pdf': async ({ path }: { path: string }, { files, canExportPdf }) => {
    if (!canExportPdf) {
      const missing = { code: 'SKILL_SETUP_REQUIRED', skillId: 'markdown-to-pdf' };
      throw new MachineError('skill_setup_required', missing);
    }
    const source = await files.locate(path);
    const lines = (await readFile(source, 'utf8')).split(/\r?\n/);
    return storeExport(files, `${source.replace(/\.mdx?$/i, '')}.pdf`, textPdf(lines));
  },

  'fs.export.markdown-pdf.setup': (_request, daemon) => {
    daemon.canExportPdf = true;
    return {};
  },
};

async function storeExport(files: Files, path: string, bytes: Uint8Array) {
  const outputPath = await files.writeBeside(path, bytes);
  const entry = { name: basename(outputPath), path: outputPath, isDir: false, size: bytes.length };
  return { outputPath, entry };
}

/** Links are left out, because they may lead out of the served folder. */
async function treeOf(folder: string): Promise<Zippable> {
  const tree: Zippable = {};
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) tree[entry.name] = await treeOf(path);
    else if (entry.isFile()) tree[entry.name] = await readFile(path);
  }
  return tree;
}
