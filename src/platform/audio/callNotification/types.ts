export interface CallNotificationTexts {
  title: string;
  text: string;
  mute: string;
  unmute: string;
}

export interface CallNotification {
  /** To be called when the call was muted or unmuted. */
  update(): void;
  close(): void;
}

/**
 * Shows that a call can hear the person, also behind a locked screen. The notification appears once the person has
 * allowed the microphone.
 */
export type OpenCallNotification = (
  texts: CallNotificationTexts,
  call: {
    isMuted(): boolean;
    /** Called when the person presses the button in the notification. */
    setMuted(isMuted: boolean): void;
  },
) => CallNotification;
