import { runtimePlatform } from '@/platform/os';
import type { DictatedText, Place } from './dictatedText';

/**
 * When a message begins to wait, the phone's keyboard closes, and an iPhone may then still correct the last word. The field
 * reports the correction within this time. A person can't type so soon, because the keyboard would have to open first.
 */
const CORRECTING_MS = runtimePlatform === 'web' ? 0 : 500;

interface Ports {
  /** Resolves when the last words and files are in the composer, to false if some are missing. */
  allArrived(): Promise<boolean>;
  onChange(isWaiting: boolean): void;
  /** Tells a person who has left the conversation that their message is still in the composer. */
  tellUnsent(): void;
}

/**
 * The message that was sent while its last words or files are on their way. Meanwhile, the composer's text begins with it.
 *
 *   "send" ──▶ waiting ──all has arrived──▶ delivered
 *                 ├──"send" is pressed again──▶ waiting, with all that was written since
 *                 └──the person changes it, or something is missing──▶ unsent
 *
 * An unsent message stays in the composer until the next "send". If the person leaves the conversation, they are told.
 */
export function createWaitingMessage(text: DictatedText, ports: Ports) {
  /** The end of the message. */
  let end: Place | undefined;
  /** Until this time of `performance.now`, a change is a correction by the phone, and belongs to the message. */
  let correctedUntil = 0;
  let isUnsent = false;
  let isInFront = false;

  function stopWaiting(): void {
    if (end) text.removePlace(end);
    end = undefined;
    ports.onChange(false);
  }

  function tellIfLeft(): void {
    if (!isUnsent || isInFront) return;
    isUnsent = false;
    ports.tellUnsent();
  }

  function leave(): void {
    isInFront = false;
    tellIfLeft();
  }

  function forget(): void {
    stopWaiting();
    isUnsent = false;
  }

  return {
    isWaiting: () => end !== undefined,
    forget,

    /** See `VoiceDraft`. */
    async send(deliver: (length: number) => unknown): Promise<unknown> {
      // What was written since an earlier "send" gets a line of its own.
      if (end) text.endLine(end);
      forget();
      const own = text.addPlace();
      end = own;
      correctedUntil = performance.now() + CORRECTING_MS;
      ports.onChange(true);
      const isComplete = await ports.allArrived();
      if (end !== own) return undefined;
      // If the message stays, what was written since must not continue its last line.
      text.endLine(own);
      stopWaiting();
      const result = isComplete ? deliver(own.start) : undefined;
      isUnsent = result === undefined;
      tellIfLeft();
      return result;
    },

    /** To be called when somebody has changed the text. */
    check(draft: string): void {
      // If the draft still ends with the message, nothing was corrected. For example, a stopped message has come back into
      // the composer, in front of this one.
      if (end && performance.now() < correctedUntil && !draft.endsWith(end.baseDraft)) {
        Object.assign(end, { start: draft.length, end: draft.length, isTouched: false });
      }
      if (end?.isTouched) {
        stopWaiting();
        isUnsent = true;
      }
      if (!draft.trim()) isUnsent = false;
      tellIfLeft();
    },

    /** See `VoiceDraft`. */
    focus(): () => void {
      isInFront = true;
      return leave;
    },
    leave,
  };
}
