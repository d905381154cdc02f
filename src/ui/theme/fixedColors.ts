/** Colours that are the same in the light and in the dark theme. */
export const fixedColors = {
  /** Words and marks on an action, on an alarm and on a camera's picture. */
  onColor: '#ffffff',
  /** Fills buttons with white words, which could hardly be read on the dark theme's brand colour. */
  action: '#4f46e5',
  pressedAction: '#4338ca',
  /** Cameras read dark on light best: QR codes never follow the theme. */
  paper: '#ffffff',
  ink: '#111111',
  faintInk: '#666666',
  /** Lies over what is out of reach for now. */
  scrim: 'rgba(0, 0, 0, 0.45)',
  cameraBackground: '#000000',
  cameraShade: 'rgba(0, 0, 0, 0.4)',
  alarm: '#dc2626',
  /** Behind a row that is swiped aside. */
  deletion: '#ef4444',
  /** Marks a conversation that answers in an outside chat. */
  externalChannel: '#2563EB',
} as const;
