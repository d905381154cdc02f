import type { Page } from 'playwright-core';
import type { Control } from '../../local-service/control';
import type { LocalService } from '../../local-service/server';
import type { Truthy } from './host/until';

export type PhonePlatform = 'android' | 'ios';

/** What makes the person start the app; without either they press its icon. */
export interface PhoneStart {
  /** A route ("/chat/s1") or a whole address. */
  url?: string;
  notification?: PushedNotification;
}

export interface PhoneOpening extends PhoneStart {
  language?: 'zh' | 'en';
  /** Documents that the device keeps from an earlier run. */
  stored?: Record<string, string>;
  signedIn?: boolean;
  demo?: boolean;
  /** That of another phone of the same test. */
  service?: LocalService;
  /** Prepares the service before the app asks its first question. */
  arrange?(control: Control): unknown;
}

export interface PushedNotification {
  id: string;
  data: Record<string, unknown>;
}

/** Something of the app that is on the screen now. */
export interface PhoneElement {
  testID?: string;
  /** All words in it. */
  text: string;
  /** What its component handed to the system. */
  props: Readonly<Record<string, unknown>>;
  frame: { x: number; y: number; width: number; height: number };
}

/** An alert, or the iPhone's sheet of choices. */
export interface SystemAlert {
  title: string;
  message: string;
  buttons: string[];
  press(button: string): void;
}

export interface SystemPicker {
  /** Paths on this computer. The phone gets copies. */
  choose(...files: string[]): void;
  cancel(): void;
}

export interface ShareSheet {
  /** Where the shared file lies on this computer. */
  file?: string;
  text?: string;
  close(): void;
}

/** A microphone into which somebody hums, a loudspeaker, and other apps that want the sound. */
export interface PhoneSound {
  /** What the microphone has given to the app: frames, of which every third or so is a hum. */
  heardFrames: number;
  playedMs: number;
  /** False: only a clip can be recorded. */
  canStream: boolean;
  isRecordingClip: boolean;
  /** True: Android's focus, and the way of a conversation's sound, are not to be had. */
  refusesFocusAndRoute: boolean;
  /** What the app has made other apps do on Android, until it gives the sound back. */
  focus?: 'ducks others' | 'silences others';
  /** Where the sound of a conversation goes on Android; null without one. */
  carrier(): string | null;
  /** The category of an iPhone's audio session, and whether other apps have to do without. */
  category(): string;
  isActive(): boolean;
  /** A phone call gives the sound back at its end, music keeps it. */
  takeAway(by: 'call' | 'music'): void;
  giveBack(): void;
  connectHeadset(): void;
}

/** How an element is named: by its test id, or by a pattern for its words. */
export type Target = string | RegExp;

/** The release bundle of one platform, running on one phone with one disk. */
export interface Phone {
  platform: PhonePlatform;
  service: LocalService;
  control: Control;

  /** The route whose screen is in front, as the table names it: "(main)/machines". */
  route(): string;
  /** Whatever of that name can be seen now, the front-most last. Nothing of a screen beneath. */
  find(target: Target): PhoneElement[];
  /** Waits until it can be seen, and gives the front-most. */
  see(target: Target): Promise<PhoneElement>;
  press(target: Target): Promise<void>;
  /** Draws what is in a scrolled view down by so many pixels. */
  drag(target: Target, by: number): Promise<void>;
  /** Into a text field, in place of what is there. */
  type(target: Target, text: string): Promise<void>;
  /** Brings the keyboard up, and waits until the element lies wholly above it. */
  endsAboveKeyboard(target: Target): Promise<true>;
  /** Waits until the condition holds, and gives its value. */
  until<T>(condition: () => T | Promise<T>, what?: string): Promise<Truthy<T>>;

  /** Opens a link while the app runs: a route ("/chat/s1") or a whole address. */
  openUrl(url: string): void;
  /** The person presses a notification while the app runs. */
  openNotification(notification: PushedNotification): void;
  /** Android's own button, an iPhone's swipe from the edge. */
  goBack(): void;
  background(): void;
  foreground(): void;

  /** From now on, also after a restart, nobody answers the app; the phone itself has a network. */
  cutOff(): void;
  reconnect(): void;
  /** Databases take nothing more. */
  fillDisk(): void;
  freeDisk(): void;
  /** The person refuses it, or allows it again, in the system's settings. */
  hideCamera(isHidden: boolean): void;
  /** The addresses of the sockets that the app holds open. */
  openSockets(): string[];

  /** Each waits until the system shows one. */
  alert(): Promise<SystemAlert>;
  photoPicker(): Promise<SystemPicker>;
  documentPicker(): Promise<SystemPicker>;
  shareSheet(): Promise<ShareSheet>;
  /** Folders on this computer with what was saved for the person. */
  saved: { downloads: string; photos: string };

  sound(): PhoneSound;

  /** The page in the front-most web view. */
  webPage(): Promise<Page>;

  /**
   * Kills the app and starts it anew on the same disk. In the background it may finish its writing
   * before; in front it dies at once.
   */
  restart(start?: PhoneStart): Promise<void>;
  /** What a phone would have shown or reported as a fault since the last call. */
  takeFaults(): string[];
  close(): Promise<void>;
}
