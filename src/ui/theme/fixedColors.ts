/** Colours that are the same in the light and in the dark theme. */
export const fixedColors = {
  /** Text and icons on a button, on the red background of an error and on a camera's picture. */
  onColor: '#ffffff',
  /**
   * The background of buttons with white text. The brand colour can't be used here, because white would be
   * hard to read on it in the dark theme.
   */
  action: '#4f46e5',
  pressedAction: '#4338ca',
  /** For QR codes, which are dark on light in both themes, because cameras read them best like this. */
  paper: '#ffffff',
  ink: '#111111',
  faintInk: '#666666',
  /** Darkens the screen behind the captcha, and a picture while it uploads. */
  scrim: 'rgba(0, 0, 0, 0.45)',
  cameraBackground: '#000000',
  cameraShade: 'rgba(0, 0, 0, 0.4)',
  /** The background of an error on a camera's picture. */
  alarm: '#dc2626',
  /** The background of the delete button beside a swiped row. */
  deletion: '#ef4444',
  /** Marks a session whose agent answers in another chat app. */
  externalChannel: '#2563EB',
} as const;
