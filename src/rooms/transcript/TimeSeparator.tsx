/*
 * Draws the time above a message, formatted from a timestamp in milliseconds and a translated word
 * for yesterday.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { Text } from '@/ui/Text';
import { useToday } from '@/ui/time/useToday';
import { formatMessageTime } from './roomMessageTime';

export function TimeSeparator({ ts }: { ts: number }) {
  const { t } = useTranslation();
  // The returned value isn't used. The text depends on the current day too, while `ts` stays the
  // same.
  useToday();
  return (
    <Text tone="tertiary" centred style={styles.time} testID="room-time">
      {formatMessageTime(ts, { yesterdayLabel: t('time_yesterday') })}
    </Text>
  );
}

const styles = StyleSheet.create({
  time: { fontSize: 11, lineHeight: 16, paddingTop: 12, paddingBottom: 8 },
});
