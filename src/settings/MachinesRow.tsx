/*
 * Shows the number of machines as a settings row that opens the machine list, and a skeleton to
 * show in place of that row. The row takes its counts from the machines store, while the skeleton
 * reads no data and takes its measures from `metrics.row`.
 */
import { useRouter } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { useAwaitsMachines } from '@/machines/presence/useAwaitsMachines';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { Icon } from '@/ui/Icon';
import { Row } from '@/ui/list/Row';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';
import { UpgradeDot } from './update/UpgradeDot';

export function MachinesRow({ showDot }: { showDot: boolean }) {
  const { t } = useTranslation();
  const router = useRouter();
  // Both selectors return a number, so the row renders again only when a count changes. A selector
  // that returned the filtered array would give a new value each time.
  const total = useMachinesStore(({ machines }) => machines.length);
  const online = useMachinesStore(({ machines }) => machines.filter((one) => one.online).length);
  const awaitsMachines = useAwaitsMachines();
  // `total` picks the singular or plural text, not `online`: with 1 of 3 machines online, the
  // plural summary gets 1 and 3. With none online, only the total is named.
  const summary =
    online > 0
      ? t(total === 1 ? 'machines_online_summary_one' : 'machines_online_summary', {
          online,
          total,
        })
      : t(total === 1 ? 'machines_total_one' : 'machines_total', { total });
  return (
    <Row
      icon="desktop-outline"
      title={t('machines')}
      mark={showDot && <UpgradeDot testID="machines-dot" />}
      value={awaitsMachines ? undefined : summary}
      valueWraps
      valueTone={online > 0 ? 'success' : 'secondary'}
      onPress={() => router.navigate('/(main)/machines')}
      testID="settings-machines"
    />
  );
}

export function MachinesRowSkeleton() {
  const { t } = useTranslation();
  const styles = useStyles();
  // Half the height as radius gives round ends: a bar 14 high gets a radius of 7.
  const bar = (width: number, height: number) => (
    <View style={[styles.bar, { width, height, borderRadius: height / 2 }]} />
  );
  return (
    <View role="progressbar" aria-label={t('loading')} style={styles.row}>
      <Icon name="desktop-outline" size={metrics.row.icon} tone="secondary" style={styles.icon} />
      <View style={styles.middle}>{bar(100, 14)}</View>
      {bar(52, 22)}
      {bar(56, 14)}
      {bar(16, 16)}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: metrics.row.minHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: metrics.row.gap,
    paddingHorizontal: metrics.row.inset,
  },
  icon: { width: metrics.row.icon + 4, opacity: 0.4 },
  middle: { flex: 1 },
  bar: { maxWidth: '100%', backgroundColor: colors.surfaceHover },
}));
