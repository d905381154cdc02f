import type { ComponentType } from 'react';

export type CameraAccess = 'granted' | 'denied' | 'unavailable';

export interface ViewfinderProps {
  /** Called several times a second while a QR code is in view. Without this handler, no codes are read. */
  onCode?: (text: string) => void;
  /** Called when the camera could not start. */
  onFailure: () => void;
}

/** Reads QR codes, live and in pictures. */
export interface Camera {
  /** Asks the person for access, unless they have already answered. Never fails. */
  requestAccess(): Promise<CameraAccess>;
  /**
   * Returns the current access, which the person may have changed in the system's settings. Doesn't ask the
   * person. Never fails.
   */
  readAccess(): Promise<CameraAccess>;
  /** Shows the back camera's picture in its whole parent. Ask for access first. */
  Viewfinder: ComponentType<ViewfinderProps>;
  /** The text of every QR code in a picture. Fails when the picture cannot be read. */
  readQrCodes(uri: string): Promise<string[]>;
}
