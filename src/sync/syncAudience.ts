/**
 * Passed to `startSync` when the sync serves a window that has its own lists, as on the desktop. The window
 * is then told what was stored. The socket stays open while the window is hidden, so that notifications
 * still arrive.
 */
export interface SyncAudience {
  /** `isRunning` is true until the first pass, which reads all lists of the service, has ended. */
  onFirstPass(isRunning: boolean): void;
  /** Called when a room was written to the database, or with null when the list of rooms was. */
  onRoomStored(roomId: string | null): void;
}
