import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';

/** The oldest web views with MathML and mixed colours. */
export const OLDEST_WEB_VIEWS = ['chrome111', 'safari16.4'];

/** Leaves a module alone that is already so, and its watchers with it. */
export function writeGenerated(file, source) {
  if (existsSync(file) && readFileSync(file, 'utf8') === source) return;
  // Another tool may be reading it just now.
  const draft = `${file}.${process.pid}`;
  writeFileSync(draft, source);
  renameSync(draft, file);
}
