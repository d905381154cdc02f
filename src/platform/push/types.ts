export interface OpenedNotification {
  /** The notification's id. It is the same in all reports of this notification. */
  id: string | null;
  /** The data that the sender has added. Not validated. */
  data: unknown;
}

/** The push service of the phone's own system, and the number on the app's icon. */
export interface SystemPush {
  /**
   * Asks the person for permission, if the system still allows to ask. From then on, no notification is
   * shown while the app is open.
   */
  requestPermission(): Promise<boolean>;
  getToken(projectId?: string): Promise<string>;
  /** Calls the listener for each notification that arrives while the app is open. */
  onReceived(listener: () => void): () => void;
  onOpened(listener: (notification: OpenedNotification) => void): () => void;
  /**
   * Returns the notification that was opened last, which may have started the app. It is returned only
   * once.
   */
  takeLastOpened(): OpenedNotification | null;
  /** Returns false if the system did not change the number. */
  setBadgeCount(count: number): Promise<boolean>;
}

/** A second push service, for Android phones that the system's service doesn't reach. */
export interface JPush {
  /** Call `onOpened` first, because `start` reports the notification that started the app. */
  start(settings: { appKey: string; channel: string; production: boolean }): void;
  /** Empty until JPush has registered the phone. */
  getRegistrationId(): Promise<string>;
  /** Sets the number on the app's icon, which only the phones of some makers show. */
  setBadgeCount(count: number): void;
  onOpened(listener: (extras: unknown) => void): () => void;
}
