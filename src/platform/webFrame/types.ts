import type { Ref } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

/**
 * A page of our own inside a frame: a web view on the phone, a sandboxed iframe in a browser.
 * The page sends texts with `window.ReactNativeWebView.postMessage(text)` and gets them as
 * "message" events whose `data` is the text; both directions keep their order. Unless it is
 * `foreign`, the frame never shows another page than this one.
 */
export interface WebFrameProps {
  /** The whole document. A new text replaces the page. */
  html: string;
  /** The address that the document counts as having, for scripts that ask for it. Phone only. */
  baseUrl?: string;
  /**
   * Makes the page a view of the app rather than a web page: it scrolls only inside itself, has no
   * storage, and may show pictures from the app's cache. On the phone that needs the document to
   * be a file.
   */
  appView?: boolean;
  /** Another maker's script runs in the page and may load from anywhere. Phone only. */
  foreign?: boolean;
  /** A video in the page starts by itself, plays in its place and may fill the screen. */
  playsMedia?: boolean;
  /** Read out for the frame by screen readers. */
  title: string;
  onMessage?: (text: string) => void;
  /** The page could not be loaded. Phone only. */
  onError?: () => void;
  /** The page was lost, as when the system ended its process. The frame loads it again by itself. */
  onGone?: () => void;
  ref?: Ref<WebFrameHandle>;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

export interface WebFrameHandle {
  post(text: string): void;
  /** Runs a script of ours in the page. */
  inject(script: string): void;
}
