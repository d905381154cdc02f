import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { camera } from '@/platform/camera';
import { CameraBody } from '@/scan/CameraBody';
import { useScanner } from '@/scan/useScanner';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { Button } from '@/ui/input/Button';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { LoadState } from '@/ui/status/LoadState';
import { Notice } from '@/ui/status/Notice';

/** Reads a QR code with the camera or from a picture, and does what the code asks for. */
export function ScanScreen() {
  const { t } = useTranslation();
  const scanner = useScanner();
  const { access } = scanner;

  const pictureButton = (tone: 'brand' | 'paper') => (
    <Button
      pill
      tone={tone}
      icon="image-outline"
      label={t('scan_choose_image')}
      // While the camera's picture is shown, the spinner is drawn there and not in this button.
      busy={scanner.processing && tone === 'brand'}
      disabled={scanner.processing}
      onPress={scanner.pickPicture}
      style={styles.button}
      testID="scan-choose-image"
    />
  );

  return (
    <Screen
      header={<AppPageHeader title={t('scan_title')} onBack={scanner.goBack} />}
      edges={['top']}
      testID="scan-screen"
    >
      {camera && access === 'granted' ? (
        <CameraBody scanner={scanner} Viewfinder={camera.Viewfinder}>
          {pictureButton('paper')}
        </CameraBody>
      ) : access === null ? (
        <LoadState state="loading" />
      ) : (
        <Notice
          icon="camera-outline"
          text={t(access === 'denied' ? 'camera_permission_message' : 'scan_camera_unavailable')}
        >
          {camera && pictureButton('brand')}
          <ErrorLine centred text={scanner.error} style={styles.error} testID="scan-error" />
        </Notice>
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({
  button: { marginTop: 16 },
  error: { marginTop: 8 },
});
