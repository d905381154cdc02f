/**
 * What a process needs that keeps an account for somebody else, as the desktop's host does for its
 * window. Its socket stays open while the window is hidden, or nobody could be notified.
 */
export interface SyncAudience {
  /** Until all lists have been compared with the service's once. What follows is upkeep. */
  onFirstPass(isRunning: boolean): void;
  /** Rooms were written to the database; null stands for the list of them. */
  onRoomStored(roomId: string | null): void;
}
