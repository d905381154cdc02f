import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/ui/Text';
import { AppLinks } from '@/web/downloads/AppLinks';
import { webLanguage } from '@/web/frame/webTexts';
import { PUBLIC_SUPPORT_COPY } from '@/web/support/publicSupportCopy';
import { SupportLink } from '@/web/support/SupportLink';

/** Shows people who have signed in here, but don't use the app yet, how to begin. */
export function FirstSteps() {
  const { t } = useTranslation();
  const { guideTitle, guideDescription } = PUBLIC_SUPPORT_COPY[webLanguage()];
  return (
    <View style={styles.steps}>
      <SupportLink icon="book-outline" title={guideTitle} text={guideDescription} href="/docs" />
      <View style={styles.downloads}>
        <Text step="secondary" tone="secondary" centred>
          {t('scoped_room_download_app')}
        </Text>
        <AppLinks />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ steps: { gap: 20 }, downloads: { gap: 12 } });
