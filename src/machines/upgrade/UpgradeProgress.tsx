import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { upgradeProgressIndex } from '@/machines/upgrade/upgradeSteps';
import { Icon } from '@/ui/Icon';
import { Card } from '@/ui/list/Card';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  version: string;
  /** The last state that the daemon has reported. */
  reported: string | null;
  isDone: boolean;
}

export function UpgradeProgress({ version, reported, isDone }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  // While the daemon restarts, the first row is active and says that the updater is running.
  const rows = Object.entries({
    downloading:
      !isDone && reported === 'restarting'
        ? t('machine_upgrade_handoff_waiting')
        : t('machine_upgrade_downloading', { version }),
    installing: t('machine_upgrade_installing'),
    starting: t('machine_upgrade_starting'),
    recovering: t('machine_upgrade_recovering'),
  });
  const current = isDone ? rows.length : upgradeProgressIndex(reported);

  return (
    <Card style={styles.card}>
      {rows.map(([key, label], index) => (
        <View key={key} aria-busy={index === current} style={styles.row} testID={`upgrade-${key}`}>
          <View style={styles.mark}>
            {index < current && <Icon name="checkmark-circle" size={20} tone="success" />}
            {index === current && <Spinner />}
            {index > current && <View style={styles.pending} />}
          </View>
          <Text
            step="secondary"
            tone={index === current ? 'primary' : 'muted'}
            style={styles.label}
          >
            {label}
          </Text>
        </View>
      ))}
      <Text step="metadata" tone="secondary">
        {t('machine_upgrade_recovery_notice')}
      </Text>
    </Card>
  );
}

const useStyles = themedStyles((colors) => ({
  card: { gap: 14 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  mark: { width: 20, height: 20, alignItems: 'center', justifyContent: 'center' },
  pending: {
    width: 16,
    height: 16,
    borderRadius: 8,
    borderWidth: 1.5,
    borderColor: colors.groupedSeparator,
  },
  label: { flex: 1 },
}));
