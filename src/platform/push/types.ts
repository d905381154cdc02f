export interface OpenedNotification {
  /** The same in every report of one notification. */
  id: string | null;
  /** Whatever the sender put in. */
  data: unknown;
}

/** The push service of the phone's own system, and the number on the app's icon. */
export interface SystemPush {
  /** Asks the user where that is still possible. From now on the open app shows no notification. */
  requestPermission(): Promise<boolean>;
  getToken(projectId?: string): Promise<string>;
  /** Hears of those that arrive while the app is open. */
  onReceived(listener: () => void): () => void;
  onOpened(listener: (notification: OpenedNotification) => void): () => void;
  /** The one opened last, which may have started the app. The system holds it until it is taken. */
  takeLastOpened(): OpenedNotification | null;
  /** False when the system did not apply it. */
  setBadgeCount(count: number): Promise<boolean>;
}

/** The second channel, which reaches Android phones that the system's service does not. */
export interface JPush {
  /** Reports the notification that started the app, to those who listen by then. */
  start(settings: { appKey: string; channel: string; production: boolean }): void;
  /** Empty until JPush has registered the phone. */
  getRegistrationId(): Promise<string>;
  /** Only the phones of some makers have such a number. */
  setBadgeCount(count: number): void;
  onOpened(listener: (extras: unknown) => void): () => void;
}
