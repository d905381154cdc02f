import { StyleSheet, View } from 'react-native';
import { leaveUntranslated } from '@/platform/pageTranslation';
import { Icon, type IconName } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { useLiveText } from '@/ui/status/useLiveText';
import { Text } from '@/ui/Text';
import { monospace } from '@/ui/theme/monospace';
import { useTheme } from '@/ui/theme/theme';
import { tint } from '@/ui/theme/tones';

const ICONS = {
  warning: 'warning-outline',
  error: 'alert-circle-outline',
  success: 'checkmark-circle',
} as const;

const ROLES = { warning: undefined, error: 'alert', success: 'status' } as const;

interface Props {
  tone: keyof typeof ICONS;
  icon?: IconName;
  title?: string;
  text?: string;
  /** The command that the text asks to run on the machine. */
  command?: string;
  /** A button that helps to solve the problem. */
  action?: { label: string; onPress: () => void };
  /** By default, screen readers read out an error or a success when it appears, but not a warning. */
  role?: 'alert' | 'status';
  testID?: string;
}

/** A card about a machine's state, in the colour of that state. */
export function StatusCard({
  tone,
  icon = ICONS[tone],
  title,
  text,
  command,
  action,
  role = ROLES[tone],
  testID,
}: Props) {
  useLiveText(!!role && [title, text].filter(Boolean).join('\n'));
  const ground = tint(useTheme().colors[tone]);
  return (
    <Card
      role={role}
      accessibilityLiveRegion={role && 'polite'}
      style={styles.card}
      testID={testID}
    >
      <View style={[StyleSheet.absoluteFill, { backgroundColor: ground }]} />
      <Icon name={icon} size={20} tone={tone} />
      <View style={styles.words}>
        {title ? (
          <Text step="compactAction" tone={tone}>
            {title}
          </Text>
        ) : null}
        {text ? (
          <Text step="metadata" tone={title ? 'secondary' : tone}>
            {text}
          </Text>
        ) : null}
        {command ? (
          <Text ref={leaveUntranslated} step="metadata" style={monospace}>
            {command}
          </Text>
        ) : null}
        {action && <Button pill tone="warning" {...action} style={styles.action} />}
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { flexDirection: 'row', gap: 10, padding: 14, overflow: 'hidden' },
  words: { flex: 1, gap: 4, justifyContent: 'center' },
  action: { alignSelf: 'flex-start', marginTop: 6 },
});
