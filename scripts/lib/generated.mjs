import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';

/** The oldest web views with MathML and mixed colours. */
export const OLDEST_WEB_VIEWS = ['chrome111', 'safari16.4'];

/** Leaves a file alone that is already so, and its watchers with it. */
export function writeGenerated(file, content) {
  if (existsSync(file) && readFileSync(file).equals(Buffer.from(content))) return;
  // Another tool may be reading it just now.
  const draft = `${file}.${process.pid}`;
  writeFileSync(draft, content);
  renameSync(draft, file);
}
