import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';

/** The build targets for scripts that don't have to run in the oldest web views. */
export const NEWER_WEB_VIEWS = ['chrome111', 'safari16.4'];

/** Writes a file only if its content has changed, so that its watchers aren't triggered without need. */
export function writeGenerated(file, content) {
  if (existsSync(file) && readFileSync(file).equals(Buffer.from(content))) return;
  // Another tool may be reading the file at the same time. Renaming a complete file keeps that tool from
  // reading half of the content.
  const draft = `${file}.${process.pid}`;
  writeFileSync(draft, content);
  renameSync(draft, file);
}
