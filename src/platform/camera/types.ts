import type { ComponentType } from 'react';

export type CameraAccess = 'granted' | 'denied' | 'unavailable';

export interface ViewfinderProps {
  /** Called for as long as a QR code is in view, several times a second. Without it none is read. */
  onCode?: (text: string) => void;
  /** The camera did not start. */
  onFailure: () => void;
}

/** Reads QR codes, live and in pictures. */
export interface Camera {
  /** Asks the person when they have not been asked yet. Never fails. */
  requestAccess(): Promise<CameraAccess>;
  /** Asks nobody: the person may have changed it in the system's settings. Never fails. */
  readAccess(): Promise<CameraAccess>;
  /** The back camera's picture, filling its parent. Access comes first. */
  Viewfinder: ComponentType<ViewfinderProps>;
  /** The text of every QR code in a picture. Fails when the picture cannot be read. */
  readQrCodes(uri: string): Promise<string[]>;
}
