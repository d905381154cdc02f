import { StyleSheet } from 'react-native';
import { decodePng } from '@/platform/images/decodePng';
import { shrinkToPng } from '@/platform/images/index.native';
import { readQrCode } from './findQrCodes';
import type { Camera, CameraAccess, ViewfinderProps } from './types';

/**
 * A picture is shrunk to this many pixels before it is searched, because the app stands still during the search. Only
 * if no code is found, the picture is searched once more, in the second size. Most codes are found in the first.
 */
const SEARCHED_PIXELS = [200_000, 480_000];

function load(): typeof import('expo-camera') | null {
  try {
    return require('expo-camera');
  } catch {
    return null;
  }
}

const native = load();

function Viewfinder({ onCode, onFailure }: ViewfinderProps) {
  if (!native) return null;
  return (
    <native.CameraView
      facing="back"
      barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
      // The handler is always set, because Android restarts the camera when a handler is added or removed.
      onBarcodeScanned={({ data }) => onCode?.(data)}
      onMountError={onFailure}
      style={StyleSheet.absoluteFill}
    />
  );
}

/**
 * Finds one code at most. Used on phones without Google Play, where the system can't find codes in pictures.
 */
async function decodeQrCode(uri: string): Promise<string[]> {
  for (const mostPixels of SEARCHED_PIXELS) {
    const code = readQrCode(decodePng(await shrinkToPng(uri, mostPixels)));
    if (code) return [code];
  }
  return [];
}

const accessOf = (answer: Promise<{ granted: boolean }>): Promise<CameraAccess> =>
  answer.then(
    ({ granted }) => (granted ? 'granted' : 'denied'),
    () => 'unavailable',
  );

/** Null in an app that was built without the camera's native code. */
export const camera: Camera | null = native && {
  Viewfinder,
  requestAccess: () => accessOf(native.Camera.requestCameraPermissionsAsync()),
  readAccess: () => accessOf(native.Camera.getCameraPermissionsAsync()),
  readQrCodes: (uri) =>
    native.scanFromURLAsync(uri, ['qr']).then(
      (codes) => codes.map(({ data }) => data),
      () => decodeQrCode(uri),
    ),
};
