import { StyleSheet } from 'react-native';
import type { Camera, ViewfinderProps } from './types';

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
      // Always there: Android restarts the camera whenever this handler comes or goes.
      onBarcodeScanned={({ data }) => onCode?.(data)}
      onMountError={onFailure}
      style={StyleSheet.absoluteFill}
    />
  );
}

/** Null in an app that was built without the camera's native half. */
export const camera: Camera | null = native && {
  Viewfinder,
  requestAccess: () =>
    native.Camera.requestCameraPermissionsAsync().then(
      ({ granted }) => (granted ? 'granted' : 'denied'),
      () => 'unavailable',
    ),
  readQrCodes: async (uri) => (await native.scanFromURLAsync(uri, ['qr'])).map(({ data }) => data),
};
