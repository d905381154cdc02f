import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { quietEnv, root, run } from './run.mjs';

const mark = `${root}node_modules/.installed`;

/** Installs the packages if they are missing or don't match the lock file. */
export async function ensurePackages() {
  const lock = createHash('sha256')
    .update(readFileSync(`${root}package-lock.json`))
    .digest('hex');
  if (existsSync(mark) && readFileSync(mark, 'utf8') === lock) return;
  console.log('Installing packages (a few minutes the first time) …');
  await run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { env: quietEnv });
  writeFileSync(mark, lock);
}
