/*
 * Draws a strip of fixed height that holds a spinner while older messages load, or an error with a
 * retry button if that failed. When idle, the strip stays but is empty.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  state: 'idle' | 'loading' | 'failed';
  /**
   * The button calls this without arguments, so the press event doesn't reach the loader.
   */
  retry: () => void;
}

/** Shown above the oldest message. Its height never changes, so that the list does not move. */
export function RoomHistoryLoadState({ state, retry }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  return (
    <View style={styles.place}>
      {state === 'loading' && (
        <View style={styles.pill} testID="room-older-loading">
          <Spinner size="small" tone="secondary" />
        </View>
      )}
      {state === 'failed' && (
        <View role="alert" style={styles.pill} testID="room-older-failed">
          <Text step="metadata" tone="secondary" numberOfLines={1} style={styles.text}>
            {t('spaces_load_failed')}
          </Text>
          <AccessibleButton hitSlop={12} onPress={() => retry()} testID="room-older-retry">
            <Text step="metadata" tone="brand" style={styles.retry}>
              {t('retry')}
            </Text>
          </AccessibleButton>
        </View>
      )}
    </View>
  );
}

/**
 * `place` is 44 high and puts the pill at its lower edge. A pill of its minimum height of 32
 * therefore leaves 12 free above it. The message is held to one line and may shrink, which keeps
 * the pill low and leaves room for the retry button.
 */
const useStyles = themedStyles((colors) => ({
  place: { height: 44, alignItems: 'center', justifyContent: 'flex-end', paddingHorizontal: 16 },
  pill: {
    minHeight: 32,
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 14,
    borderRadius: 16,
    backgroundColor: colors.surfaceHover,
  },
  text: { flexShrink: 1 },
  retry: { fontWeight: '600' },
}));
