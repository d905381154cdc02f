import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { camera } from '@/platform/camera';
import { CameraBody } from '@/scan/CameraBody';
import { useScanner } from '@/scan/useScanner';
import { AppPageHeader } from '@/ui/AppPageHeader';
import { Button } from '@/ui/Button';
import { ErrorLine } from '@/ui/ErrorLine';
import { Notice } from '@/ui/Notice';
import { useTheme } from '@/ui/theme';

/** Reads a QR code with the camera or from a picture, and does what it asks for. */
export function ScanScreen() {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const scanner = useScanner();
  const { access } = scanner;

  const pictureButton = (tone: 'brand' | 'paper') => (
    <Button
      pill
      tone={tone}
      icon="image-outline"
      label={t('scan_choose_image')}
      // The camera's picture has a spinner of its own.
      busy={scanner.processing && tone === 'brand'}
      disabled={scanner.processing}
      onPress={scanner.pickPicture}
      style={styles.button}
      testID="scan-choose-image"
    />
  );

  return (
    <SafeAreaView
      edges={['top']}
      style={[styles.screen, { backgroundColor: colors.bg }]}
      testID="scan-screen"
    >
      <AppPageHeader title={t('scan_title')} onBack={scanner.goBack} />
      {camera && access === 'granted' ? (
        <CameraBody scanner={scanner} Viewfinder={camera.Viewfinder}>
          {pictureButton('paper')}
        </CameraBody>
      ) : (
        <Notice
          icon="camera-outline"
          text={t(access === 'denied' ? 'camera_permission_message' : 'scan_camera_unavailable')}
        >
          {camera && pictureButton('brand')}
          <ErrorLine centred text={scanner.error} style={styles.error} testID="scan-error" />
        </Notice>
      )}
    </SafeAreaView>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  button: { marginTop: 16 },
  error: { marginTop: 8 },
});
