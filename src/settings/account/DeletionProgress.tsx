/*
 * Shows a page with a spinner and two texts for as long as it is mounted. It has no state of its
 * own, so the caller ends it by no longer rendering it.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { AppModal } from '@/ui/modal/AppModal';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** Covers the app while the account is being deleted. The person can't close it. */
export function DeletionProgress() {
  const { t } = useTranslation();
  const styles = useStyles();
  // The empty `onClose` ignores any wish of the modal to close. The spinner is hidden from screen
  // readers, because the live region already holds the texts.
  return (
    <AppModal animationType="fade" onClose={() => {}}>
      <View aria-live="polite" style={styles.page} testID="account-deletion-progress">
        <Spinner size="large" aria-hidden />
        <Text role="heading" step="sectionTitle" centred>
          {t('account_delete_progress')}
        </Text>
        <Text step="secondary" tone="secondary" centred>
          {t('account_delete_progress_detail')}
        </Text>
      </View>
    </AppModal>
  );
}

const useStyles = themedStyles((colors) => ({
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 32,
    backgroundColor: colors.bg,
  },
}));
