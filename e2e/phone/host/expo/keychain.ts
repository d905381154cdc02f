import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import type { PhonePlatform } from '../../phone';
import { Misuse } from '../realm';
import type { Parts } from './expoModules';

/** A phone may refuse a larger value. */
const LARGEST_VALUE = 2048;

/** The conditions under which a value can be read. These constants exist only on an iPhone. */
const ACCESS = [
  'AFTER_FIRST_UNLOCK',
  'AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY',
  'ALWAYS',
  'WHEN_PASSCODE_SET_THIS_DEVICE_ONLY',
  'ALWAYS_THIS_DEVICE_ONLY',
  'WHEN_UNLOCKED',
  'WHEN_UNLOCKED_THIS_DEVICE_ONLY',
];

export function keychain(platform: PhonePlatform, file: string): Parts {
  const read = (): Record<string, string> =>
    existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
  const write = (values: Record<string, string | undefined>) =>
    writeFileSync(file, JSON.stringify(values));

  const get = (key: string) => read()[key] ?? null;
  function set(value: string, key: string) {
    const size = Buffer.byteLength(value);
    if (size > LARGEST_VALUE) {
      throw new Misuse(
        `The value of "${key}" has ${size} bytes; a keychain takes ${LARGEST_VALUE}.`,
      );
    }
    write({ ...read(), [key]: value });
  }
  return {
    ...Object.fromEntries(
      ACCESS.map((name, index) => [name, platform === 'ios' ? index : undefined]),
    ),
    getValueWithKeyAsync: get,
    getValueWithKeySync: get,
    setValueWithKeyAsync: set,
    setValueWithKeySync: set,
    deleteValueWithKeyAsync: (key: string) => write({ ...read(), [key]: undefined }),
  };
}
