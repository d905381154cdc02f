import { type NativeModule, requireOptionalNativeModule } from 'expo';
import type { OutputRoute } from './types';

/**
 * Whether this app has the audio focus. "lent" means that another app will give it back, such as a phone
 * call. "lost" means that the other app keeps it.
 */
export type Focus = 'held' | 'lent' | 'lost';

type PhoneAudioEvents = {
  focus(event: { focus: Focus }): void;
  /** The sound of a conversation now goes to another device, which may also have another microphone. */
  carrier(): void;
};

declare class PhoneAudio extends NativeModule<PhoneAudioEvents> {
  requestFocus(mayDuck: boolean): Focus;
  abandonFocus(): void;
  /** Null ends the conversation. */
  setRoute(route: OutputRoute | null): Promise<void>;
}

/**
 * The app's own native module, in `modules/phone-audio`. It exists only on Android, because iOS does these
 * things by itself.
 */
export const phoneAudio = requireOptionalNativeModule<PhoneAudio>('PhoneAudio');
