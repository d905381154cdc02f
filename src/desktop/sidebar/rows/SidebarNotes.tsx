import { useTranslation } from 'react-i18next';
import { Pressable, View } from 'react-native';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { SkeletonLine } from '@/ui/status/Skeleton';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

export function SkeletonBlock({ width }: { width: `${number}%` }) {
  const styles = useStyles();
  return (
    <View style={styles.line}>
      <SkeletonLine width={width} height={12} />
    </View>
  );
}

export function NoProjects() {
  const { t } = useTranslation();
  const hasMachines = useMachinesStore(({ machines }) => machines.length > 0);
  return <Note text={t(hasMachines ? 'no_projects_hint' : 'no_machines')} />;
}

export function Note({ text }: { text: string }) {
  const styles = useStyles();
  return (
    <Text step="desktop.metadata" tone="muted" centred style={styles.note}>
      {text}
    </Text>
  );
}

export function Heading({ text }: { text: string }) {
  const styles = useStyles();
  return (
    <Text role="heading" step="desktop.caption" tone="muted" style={styles.heading}>
      {text}
    </Text>
  );
}

export function Loading({ testID }: { testID?: string }) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View
      role="progressbar"
      accessibilityLabel={t('loading')}
      style={styles.loading}
      testID={testID}
    >
      <Spinner size="small" />
    </View>
  );
}

export function Failed(props: { text: string; onRetry(): void; retryTestID?: string }) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View role="alert" style={styles.failed}>
      <Note text={props.text} />
      <Pressable
        role="button"
        onPress={props.onRetry}
        style={styles.retry}
        testID={props.retryTestID}
      >
        <Text step="desktop.control" tone="brand">
          {t('retry')}
        </Text>
      </Pressable>
    </View>
  );
}

export function MoreButton({ onPress, testID }: { onPress(): void; testID: string }) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <Pressable role="button" onPress={onPress} style={styles.more} testID={testID}>
      <Text step="desktop.metadata" tone="secondary" style={styles.moreText}>
        {t('more')}
      </Text>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  line: {
    minHeight: desktopControlMetrics.compactControlHeight,
    justifyContent: 'center',
    paddingHorizontal: 16,
  },
  note: { paddingHorizontal: 16, paddingVertical: 10 },
  heading: { paddingHorizontal: 16, paddingTop: 6, paddingBottom: 2 },
  loading: { alignItems: 'center', paddingVertical: 10 },
  failed: { alignItems: 'center', paddingBottom: 4 },
  retry: {
    minWidth: 44,
    minHeight: 44,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
  },
  more: {
    alignSelf: 'flex-start',
    minHeight: desktopControlMetrics.compactControlHeight,
    justifyContent: 'center',
    marginLeft: 32,
    paddingHorizontal: 8,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
    outlineOffset: -1,
  },
  moreText: { fontWeight: '500' },
}));
