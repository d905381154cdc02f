/**
 * What a process needs that keeps an account for somebody else, as the desktop's host does for its
 * window. Its socket stays open while the window is hidden, or nobody could be notified.
 */
export interface SyncAudience {
  /** The engine compares all its lists with the service's. */
  onPass(isRunning: boolean): void;
  /** Rooms were written to the database; null stands for the list of them. */
  onRoomStored(roomId: string | null): void;
}
