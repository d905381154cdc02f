import type { Ref } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

/**
 * Shows one of the app's own pages: in a web view on a phone, in a sandboxed iframe in a browser. The page
 * sends texts with `window.ReactNativeWebView.postMessage(text)`, and gets them as "message" events whose
 * `data` is the text. Both directions keep their order. The page can't load another page into the frame,
 * unless `foreign` is set.
 */
export interface WebFrameProps {
  /** The whole document. If this text changes, a new page replaces the old one. */
  html: string;
  /** The address that scripts in the document see as their own. Phone only. */
  baseUrl?: string;
  /**
   * Whether the page is a part of the app's screen, such as a conversation. Such a page scrolls only inside
   * itself, has no storage, and may show pictures from the app's cache. To allow these pictures, a phone
   * writes the document to a file.
   */
  appView?: boolean;
  /**
   * Whether the page contains another company's script, such as a captcha. This script may load any address.
   * In a browser, the page has no sandbox, so the script could read the app's storage.
   */
  foreign?: boolean;
  /** A video in the page starts by itself, plays inside the page and may fill the screen. */
  playsMedia?: boolean;
  /** The frame's name for screen readers. */
  title: string;
  onMessage?: (text: string) => void;
  /** The page could not be loaded. Phone only. */
  onError?: () => void;
  /**
   * The page was lost, for example because the system has ended its process. The frame loads it again by
   * itself.
   */
  onGone?: () => void;
  ref?: Ref<WebFrameHandle>;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

export interface WebFrameHandle {
  post(text: string): void;
  inject(script: string): void;
}
