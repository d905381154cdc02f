import { useTranslation } from 'react-i18next';
import { Image, StyleSheet, View } from 'react-native';
import { publicAddress } from '@/service/http/serverAddress';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Button } from '@/ui/input/Button';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { TextLink } from '@/ui/text/TextLink';
import { fixedColors } from '@/ui/theme/fixedColors';
import { metrics } from '@/ui/theme/metrics';
import { typography } from '@/ui/theme/typography';
import { useModel } from '@/ui/useModel';
import { CONTACT_QR_IMAGE, saveContactQr } from './contactQr';
import { createQrSaving } from './qrSaving';

interface Props {
  /** Without it, as on a page for people who are not signed in, a link leads to the room. */
  onJoin?: () => void;
  joining?: boolean;
  error?: string;
}

/** The two ways to reach the makers: their support room, and their WeChat group. */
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
          <Text aria-live="polite" step="secondary" tone="secondary" centred>
            {t(status)}
          </Text>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  options: { gap: 20 },
  link: { ...typography.sectionTitle, paddingVertical: 13, textAlign: 'center' },
  wechat: { alignItems: 'center', gap: 12 },
  // As much room before the words as the button takes after them.
  heading: { flexDirection: 'row', alignItems: 'center', paddingLeft: 44 },
  title: { flexShrink: 1 },
  save: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  dimmed: { opacity: 0.4 },
  qr: { width: 180, height: 180, borderRadius: 8, backgroundColor: fixedColors.paper },
});
