/**
 * For a process that syncs an account on behalf of another one, as the desktop's host does for its window.
 * With an audience the socket stays open while the window is hidden, so that notifications still come.
 */
export interface SyncAudience {
  /** `isRunning` is true until all lists have been compared with the service's for the first time. */
  onFirstPass(isRunning: boolean): void;
  /** A room was written to the database; null stands for the list of rooms. */
  onRoomStored(roomId: string | null): void;
}
