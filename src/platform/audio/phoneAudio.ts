import { type NativeModule, requireOptionalNativeModule } from 'expo';
import type { OutputRoute } from './types';

/** "lent" to an app that will give it back, such as a phone call; "lost" to one that keeps it. */
export type Focus = 'held' | 'lent' | 'lost';

type PhoneAudioEvents = {
  focus(event: { focus: Focus }): void;
  /** A conversation's sound goes another way, and what hears the person may be another microphone. */
  carrier(): void;
};

declare class PhoneAudio extends NativeModule<PhoneAudioEvents> {
  requestFocus(mayDuck: boolean): Focus;
  abandonFocus(): void;
  /** Null ends the conversation. */
  setRoute(route: OutputRoute | null): Promise<void>;
}

/** The app's own, in `modules/phone-audio`. An iPhone does by itself what Android leaves to each app. */
export const phoneAudio = requireOptionalNativeModule<PhoneAudio>('PhoneAudio');
