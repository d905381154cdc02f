import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { Text } from '@/ui/Text';
import { Notice } from './Notice';
import { Spinner } from './Spinner';
import { useReloadOnline } from './useReloadOnline';

type MissingState = keyof typeof looks;

interface Common {
  title?: string;
  /** Shown instead of the state's own icon. */
  icon?: IconName;
  /**
   * Loads the content again. Adds a "Retry" button, and is also called when the device is online again. So it must
   * not change anything: what a person has to press is a button in `children`.
   */
  onRetry?: () => void;
  /** A single row, for a notice above content from an earlier load. */
  compact?: boolean;
  /** More buttons, such as one that creates the first item. */
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
  testID?: string;
  retryTestID?: string;
}

export type LoadStateProps = Common &
  ({ state: 'loading'; text?: string } | { state: MissingState; text: string });

const looks = {
  empty: { icon: 'file-tray-outline', tone: 'secondary', role: undefined },
  offline: { icon: 'cloud-offline-outline', tone: 'secondary', role: 'status' },
  failed: { icon: 'warning-outline', tone: 'error', role: 'alert' },
  forbidden: { icon: 'lock-closed-outline', tone: 'error', role: 'alert' },
} as const;

/** Shown in place of content that is still loading, that is empty, or that could not be loaded. */
export function LoadState(props: LoadStateProps) {
  const { title, onRetry, compact, children, style, testID } = props;
  const { t } = useTranslation();
  useReloadOnline(props.state === 'loading' ? undefined : onRetry);

  if (props.state === 'loading') {
    return (
      <View style={[compact ? styles.loadingRow : styles.loading, style]} testID={testID}>
        <Spinner aria-label={props.text} />
        {props.text ? (
          <Text step="secondary" tone="secondary" centred style={styles.loadingText}>
            {props.text}
          </Text>
        ) : null}
      </View>
    );
  }

  const { tone, role } = looks[props.state];
  const { icon = looks[props.state].icon, text } = props;
  const retry = onRetry && (
    <Button pill tone="secondary" label={t('retry')} onPress={onRetry} testID={props.retryTestID} />
  );

  if (compact) {
    return (
      <Card role={role} style={[styles.row, style]} testID={testID}>
        <Icon name={icon} size={20} tone={tone} />
        <View style={styles.words}>
          {title ? <Text step="compactAction">{title}</Text> : null}
          <Text step="metadata" tone="secondary">
            {text}
          </Text>
        </View>
        {retry}
        {children}
      </Card>
    );
  }
  return (
    <Notice
      iconTone={tone}
      icon={icon}
      title={title}
      text={text}
      role={role}
      style={style}
      testID={testID}
    >
      {retry || children ? (
        <View style={styles.actions}>
          {retry}
          {children}
        </View>
      ) : null}
    </Notice>
  );
}

const styles = StyleSheet.create({
  loading: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 32 },
  loadingRow: { flexDirection: 'row', justifyContent: 'center', gap: 12, padding: 16 },
  loadingText: { flexShrink: 1 },
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 12,
    paddingVertical: 12,
  },
  // If there is less than this width for the text beside the buttons, the buttons move below the text.
  words: { flexGrow: 1, flexBasis: 104, gap: 2 },
  actions: { gap: 12, marginTop: 12 },
});
