import type { ReactNode } from 'react';
import { View } from 'react-native';
import { Icon, type IconName } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { Tone } from '@/ui/theme/tones';
import { desktopControlMetrics } from './desktopTokens';

interface Props {
  icon: IconName;
  iconTone?: Tone;
  title?: string;
  body?: string;
  role?: 'alert' | 'status';
  /** A single row, for a notice above content from an earlier load. */
  compact?: boolean;
  /** Buttons with which the person can go on. */
  children?: ReactNode;
  testID?: string;
}

/** Shown in place of missing content, to say why it is missing. */
export function DesktopStateCard({ compact, ...props }: Props) {
  const { icon, iconTone, title, body, children, ...card } = props;
  const styles = useStyles();
  if (compact) {
    return (
      <View {...card} style={styles.row}>
        <Icon name={icon} size={18} tone={iconTone ?? 'tertiary'} />
        <View style={styles.words}>
          {title ? <Text step="desktop.control">{title}</Text> : null}
          {body ? (
            <Text step="desktop.metadata" tone="secondary">
              {body}
            </Text>
          ) : null}
        </View>
        {children}
      </View>
    );
  }
  return (
    <View {...card} style={styles.card}>
      <Icon name={icon} size={26} tone={iconTone ?? 'tertiary'} />
      {title ? (
        <Text role="heading" step="desktop.pageTitle" centred>
          {title}
        </Text>
      ) : null}
      {body ? (
        <Text step="desktop.body" tone="secondary" centred style={styles.body}>
          {body}
        </Text>
      ) : null}
      {children ? <View style={styles.actions}>{children}</View> : null}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  card: {
    minHeight: 220,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    padding: 24,
    borderWidth: 1,
    borderRadius: desktopControlMetrics.radiusContainer,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: desktopControlMetrics.radiusControl,
    backgroundColor: colors.surface,
  },
  words: { flex: 1, minWidth: 0 },
  body: { maxWidth: 520 },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    gap: 8,
    marginTop: 8,
  },
}));
