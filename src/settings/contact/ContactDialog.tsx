import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { BottomEdgeTaken, Screen } from '@/ui/frame/Screen';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { AppModal } from '@/ui/modal/AppModal';
import { Text } from '@/ui/Text';
import { ContactOptions, type ContactOptionsProps } from './ContactOptions';

interface Props extends ContactOptionsProps {
  visible: boolean;
  onClose(): void;
}

export function ContactDialog({ visible, onClose, ...options }: Props) {
  const { t } = useTranslation();
  const title = t('landing_simple_contact');
  const close = (
    <AccessibleButton onPress={onClose} style={styles.close} testID="contact-close">
      <Text tone="brand" numberOfLines={1} maxFontSizeMultiplier={1.3}>
        {t('close')}
      </Text>
    </AccessibleButton>
  );
  return (
    <AppModal visible={visible} animationType="slide" onClose={onClose} aria-label={title}>
      {/* A modal is a window of its own, with its own edges and no tab bar. */}
      <SafeAreaProvider>
        <BottomEdgeTaken value={false}>
          <Screen
            scrolls
            header={<AppPageHeader title={title} trailing={close} />}
            contentStyle={styles.content}
          >
            <ContactOptions {...options} />
          </Screen>
        </BottomEdgeTaken>
      </SafeAreaProvider>
    </AppModal>
  );
}

const styles = StyleSheet.create({
  // Wider than the header's place for an icon, so it reaches out to the left.
  close: {
    width: 64,
    minHeight: 44,
    alignSelf: 'flex-end',
    alignItems: 'center',
    justifyContent: 'center',
  },
  content: { width: '100%', maxWidth: 480, alignSelf: 'center', padding: 24, paddingTop: 32 },
});
