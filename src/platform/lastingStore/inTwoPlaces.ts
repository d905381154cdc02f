import { inBatches } from '@/model/async/inBatches';
import { hashOf } from '@/model/text/hashOf';
import type { DocumentStore } from '@/platform/keyValue/types';
import type { LastingStore } from './types';

export interface Copy {
  text: string;
  /** Names the text from an earlier version of the app that this copy has replaced. See `nameOf`. */
  replaced?: string;
}

export interface Copies {
  readCopies(): Promise<ReadonlyMap<string, Copy>>;
  /** Settles when all these copies are on disk. */
  writeCopies(changed: ReadonlyMap<string, Copy>): Promise<void>;
}

const TIME = /^\{"writtenAt":(\d+)/;

const timeOf = (text = ''): number => Number(TIME.exec(text)?.[1] ?? 0);

/** Adds the time to an object's text, as one more property. Earlier versions of the app ignore and drop it. */
const withTime = (text: string, time: number): string =>
  `{"writtenAt":${time}${text === '{}' ? '' : ','}${text.slice(1)}`;

/** The key in localStorage for the time at which a text from an earlier version of the app was last replaced. */
const replacedAt = (key: string) => `${key}:replacedAt`;

/**
 * Stores each value twice: in localStorage, and a copy in IndexedDB. The later one counts. If one of them refuses
 * a value, the other is enough. Values that are written together get the same time, and each place stores all or none
 * of them. So the later values of all keys are always from the same moment.
 *
 * - Browsers write localStorage to the disk up to a minute late. If the browser is killed, the last changes are
 *   only in the copy.
 * - The copy is written a moment later than localStorage. If the page is closed at once, the last change is only
 *   in localStorage.
 * - Earlier versions of the app know only localStorage, and their texts have no time. If there is such a text, the
 *   person has gone back to an earlier version, so the text is later than the copy. There is one exception: if the
 *   copy has replaced this very text, the browser was killed before it could write the new text to localStorage.
 */
export function inTwoPlaces(local: DocumentStore, copies: Copies): LastingStore {
  const copy = inBatches((changed: [string, Copy][][]) =>
    copies.writeCopies(new Map(changed.flat())),
  );
  let lastCopied: Promise<void> = Promise.resolve();
  /** The latest time in any text. A new text gets a greater one, even if the clock was put back. */
  let latest = 0;
  /** The texts from an earlier version that were read since the app's start: key to `nameOf`. */
  const found = new Map<string, string>();

  /**
   * Identifies a text from an earlier version. If that version writes an equal text after the first one was replaced,
   * the second text has another name.
   */
  const nameOf = async (key: string, text: string) =>
    `${hashOf(text)} ${await local.getItem(replacedAt(key))}`;

  function saveLocally(texts: (readonly [key: string, text: string])[]): Promise<void> {
    const times = texts
      .filter(([key]) => found.has(key))
      .map(([key, text]) => [replacedAt(key), `${timeOf(text)}`] as const);
    return local.setItems(new Map([...texts, ...times]));
  }

  return {
    async getItem(key) {
      const copied = await copies.readCopies().then(
        (all) => all.get(key),
        () => undefined,
      );
      const text = await local.getItem(key).catch((error) => {
        if (copied) return null;
        throw error;
      });
      const time = timeOf(text ?? '');
      const copyTime = timeOf(copied?.text);
      latest = Math.max(latest, time, copyTime);
      if (text !== null && time === 0) found.set(key, await nameOf(key, text));
      const isCopyLater = found.has(key) ? copied?.replaced === found.get(key) : copyTime > time;
      if (!copied || !isCopyLater) return text;
      // An earlier version of the app looks only here.
      await saveLocally([[key, copied.text]]).catch(() => {});
      return copied.text;
    },
    async setItems(values) {
      latest = Math.max(Date.now(), latest + 1);
      const texts = [...values].map(([key, value]) => [key, withTime(value, latest)] as const);
      const copied = copy(texts.map(([key, text]) => [key, { text, replaced: found.get(key) }]));
      lastCopied = copied.catch(() => {});
      try {
        await saveLocally(texts);
      } catch (error) {
        await copied.catch(() => {
          throw error;
        });
        // Makes room for everything that is only in localStorage, such as the sign-in.
        for (const [key] of texts) await local.removeItem(key).catch(() => {});
      }
    },
    flush: () => lastCopied,
  };
}
