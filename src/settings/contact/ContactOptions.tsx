import { useTranslation } from 'react-i18next';
import { Image, StyleSheet, View } from 'react-native';
import { assetFileUri } from '@/platform/assets';
import { addToPhotoLibrary, requestPhotoLibraryWrite } from '@/platform/photoLibrary';
import { publicAddress } from '@/service/http/serverAddress';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Button } from '@/ui/input/Button';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { LiveText } from '@/ui/status/LiveText';
import { Text } from '@/ui/Text';
import { TextLink } from '@/ui/text/TextLink';
import { fixedColors } from '@/ui/theme/fixedColors';
import { metrics } from '@/ui/theme/metrics';
import { typography } from '@/ui/theme/typography';
import { useModel } from '@/ui/useModel';
import { createQrSaving } from './qrSaving';

/** The QR code of the WeChat group. Each deployment replaces this file with its own. */
const CONTACT_QR_IMAGE: number = require('./contact-qr.jpg');

async function saveContactQr(): Promise<'saved' | 'permission-denied'> {
  if (!(await requestPhotoLibraryWrite('photo'))) return 'permission-denied';
  const uri = await assetFileUri(CONTACT_QR_IMAGE);
  if (!uri) throw new Error('QR image unavailable');
  await addToPhotoLibrary({ uri, name: 'vantorel-contact.jpg' });
  return 'saved';
}

interface Props {
  /**
   * Joins the support room. Without this function, a link to the room is shown instead, for people who are
   * not signed in.
   */
  onJoin?: () => void;
  joining?: boolean;
  error?: string;
}

/** The two ways to contact the makers of the app: their support room and their WeChat group. */
export function ContactOptions({ onJoin, joining = false, error = '' }: Props) {
  const { t } = useTranslation();
  const [{ saving, status }, qr] = useModel(() => createQrSaving(saveContactQr), []);
  const label = t('contact_join_room');
  return (
    <View style={styles.options}>
      {onJoin ? (
        <Button
          label={label}
          busy={joining}
          busyLabel={t('contact_joining')}
          onPress={onJoin}
          style={metrics.button.centred}
          testID="contact-join"
        />
      ) : (
        <TextLink url={publicAddress('/join/official')} label={label} style={styles.link} />
      )}
      <ErrorLine text={error} centred />
      <Text step="secondary" tone="secondary" centred>
        {t('contact_or')}
      </Text>
      <View style={styles.wechat}>
        <View style={styles.heading}>
          <Text role="heading" step="sectionTitle" centred style={styles.title}>
            {t('contact_wechat')}
          </Text>
          <AccessibleButton
            accessibilityLabel={t('spaces_invite_qr_save')}
            busy={saving}
            onPress={qr.save}
            style={({ pressed }) => [styles.save, (pressed || saving) && styles.dimmed]}
            testID="contact-save-qr"
          >
            <Icon name="download-outline" size={22} tone="brand" />
          </AccessibleButton>
        </View>
        <Image
          source={CONTACT_QR_IMAGE}
          resizeMode="contain"
          accessible
          accessibilityLabel={t('contact_wechat')}
          style={styles.qr}
        />
        {status && (
          <LiveText step="secondary" tone="secondary" centred>
            {t(status)}
          </LiveText>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  options: { gap: 20 },
  link: { ...typography.sectionTitle, paddingVertical: 13, textAlign: 'center' },
  wechat: { alignItems: 'center', gap: 12 },
  // The space before the text is as wide as the button after the text, so that the text is centred.
  heading: { flexDirection: 'row', alignItems: 'center', paddingLeft: 44 },
  title: { flexShrink: 1 },
  save: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  dimmed: { opacity: 0.4 },
  qr: { width: 180, height: 180, borderRadius: 8, backgroundColor: fixedColors.paper },
});
