import type { StyleProp, ViewStyle } from 'react-native';

/**
 * A page of our own inside a frame: a web view on the phone, a sandboxed iframe in a browser.
 * The page sends texts with `window.ReactNativeWebView.postMessage(text)` and gets them as
 * "message" events whose `data` is the text; both directions keep their order.
 */
export interface WebFrameProps {
  /** The whole document. A new text replaces the page. */
  html: string;
  /** The address that the document counts as having, for scripts that ask for it. Phone only. */
  baseUrl?: string;
  /** Read out for the frame by screen readers. */
  title: string;
  onMessage?: (text: string) => void;
  onLoad?: () => void;
  onError?: () => void;
  /** The system ended the page's process. The frame loads the document again by itself. */
  onGone?: () => void;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

export interface WebFrameHandle {
  post(text: string): void;
  /** Runs a script of ours in the page. */
  inject(script: string): void;
}
