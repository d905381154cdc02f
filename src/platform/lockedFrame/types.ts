/**
 * A frame for what a stranger may have written. The page has no way to the app, its storage, its
 * cookies or the device's files; it opens no window, and no other page takes its place.
 */
export interface LockedFrameProps {
  /** The whole document. A new text replaces the page. */
  html: string;
  scripts?: boolean;
  /** Read out for the frame by screen readers. */
  title: string;
  /** Shows until the page has drawn, and wherever it draws nothing. */
  background: string;
  onError?: () => void;
  testID?: string;
}
