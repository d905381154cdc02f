/**
 * Shows a page that a stranger may have written. The page can't reach the app, its storage, its cookies or
 * the device's files. It can't open a window or load another page.
 */
export interface LockedFrameProps {
  /** The whole document. A new text replaces the page. A page with scripts keeps its scroll position then. */
  html: string;
  scripts?: boolean;
  /** The frame's name for screen readers. */
  title: string;
  /** Visible until the page has been drawn, and wherever the page draws nothing. */
  background: string;
  onError?: () => void;
  testID?: string;
}
