/*
 * Fills the chat's area with one of two states that share a layout: a labelled spinner while
 * `isLoading` is true, otherwise an alert with a retry button that calls `onRetry`. It keeps no
 * state of its own, so after a retry the spinner appears only once the caller sets `isLoading`
 * again.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** Stands in the place of a chat whose session is not known, or not yet. */
export function DesktopSessionUnavailable(props: { isLoading: boolean; onRetry(): void }) {
  const styles = useStyles();
  const { t } = useTranslation();
  // Must come first, because the alert below would otherwise be shown while the session is still
  // loading.
  if (props.isLoading) {
    return (
      <View style={styles.place} testID="desktop-session-loading">
        <Spinner aria-label={t('loading')} />
      </View>
    );
  }
  return (
    <View style={styles.place} testID="desktop-session-unavailable">
      <Text role="alert" step="desktop.body" tone="secondary" centred style={styles.words}>
        {t('desktop_session_unavailable')}
      </Text>
      <DesktopMachineAction label={t('retry')} onPress={props.onRetry} />
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  place: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    padding: 24,
    backgroundColor: colors.bg,
  },
  words: { maxWidth: 420 },
}));
