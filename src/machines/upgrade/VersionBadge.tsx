import { useTranslation } from 'react-i18next';
import { openUpgradeDialog } from '@/machines/upgrade/upgradeDialog';
import { useCliUpdateAvailable } from '@/machines/upgrade/useCliUpdateAvailable';
import type { Machine } from '@/model/machine/machine';
import { joinFacts } from '@/model/text/joinFacts';
import { Pressable } from '@/platform/pressable';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { tint } from '@/ui/theme/tones';

interface Props {
  machine: Machine;
  /** Shows plain text, for a line with other facts. */
  inline?: boolean;
}

/** The daemon's version. Everybody can open the upgrade dialog; the machine decides who may upgrade. */
export function VersionBadge({ machine, inline = false }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { blocked, hasUpdate } = useCliUpdateAvailable(machine);

  const { cliVersion: version } = machine;
  const known = version && (inline ? `v${version}` : t('machine_version_badge', { version }));
  const remark =
    (blocked && t('machine_cli_upgrade_required_short')) ||
    (hasUpdate && t('machine_cli_update_available_short'));
  const words = joinFacts(known || t('machine_version_unknown'), remark);

  return (
    <Pressable
      role="button"
      accessibilityLabel={t('machine_connector_version_title')}
      accessibilityHint={words}
      hitSlop={8}
      onPress={() => openUpgradeDialog(machine.id)}
      style={({ pressed }) => [
        styles.words,
        !inline && [styles.badge, !!remark && styles.due],
        pressed && styles.pressed,
      ]}
      testID="version-badge"
    >
      <Text step="metadata" tone={remark ? 'warning' : 'muted'}>
        {words}
      </Text>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  words: { flexShrink: 1 },
  badge: {
    paddingHorizontal: 10,
    paddingVertical: 3,
    borderRadius: 12,
    backgroundColor: colors.surfaceHover,
  },
  due: { backgroundColor: tint(colors.warning) },
  pressed: { opacity: 0.5 },
}));
