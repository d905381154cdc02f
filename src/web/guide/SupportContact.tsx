/*
 * Shows a card with two ways to reach support: a QR code that holds the address of the support
 * chat, and a button that opens the app's own `/support` route. The two targets are set
 * separately, so a change to `SUPPORT_CHAT_URL` alters the code but not the button.
 */
import { router } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { SUPPORT_CHAT_URL } from '@/service/settings';
import { Button } from '@/ui/input/Button';
import { QrCode } from '@/ui/picture/QrCode';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { pageTypography } from '@/web/frame/pageTypography';

export function SupportContact() {
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <View style={styles.card}>
      <QrCode text={SUPPORT_CHAT_URL} size={180} label={t('docs_customer_support_qr_alt')} />
      <View style={styles.words}>
        <Text role="heading" aria-level={3} style={pageTypography.heading}>
          {t('docs_customer_support_qr_title')}
        </Text>
        <Text tone="secondary" style={pageTypography.body}>
          {t('docs_customer_support_qr_desc')}
        </Text>
        <Button
          pill
          tone="secondary"
          label={t('docs_customer_support_cta')}
          onPress={() => router.push('/support')}
          style={styles.button}
          testID="docs-support"
        />
      </View>
    </View>
  );
}

/**
 * The words ask for 240 beside the QR code and the gap of 28. If the card is too narrow for that,
 * they wrap below the code and grow to the full line.
 */
const useStyles = themedStyles((colors) => ({
  card: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 28,
    padding: 24,
    borderRadius: 24,
    backgroundColor: colors.surface,
  },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 240, gap: 10 },
  button: { alignSelf: 'flex-start', marginTop: 6 },
}));
