import { useTranslation } from 'react-i18next';
import { useWindowDimensions, View } from 'react-native';
import { MachineNameField } from '@/machines/card/MachineNameField';
import type { MachineCardActions } from '@/machines/card/useMachineCardActions';
import { getDirLabel } from '@/machines/launchLabels';
import { sharedBy } from '@/machines/sharedBy';
import { VersionBadge } from '@/machines/upgrade/VersionBadge';
import type { Machine } from '@/model/machine/machine';
import { visibleName } from '@/model/text/visibleText';
import { alert } from '@/platform/dialogs';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { StatusDot } from '@/ui/status/StatusDot';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import type { ProjectCreation } from './projectCreation';

interface Props {
  machine: Machine;
  actions: MachineCardActions;
  creation: ProjectCreation;
}

/** An online machine, with the directory for the new project. */
export function MachinePickerCard({ machine, actions, creation }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { directory, creating, failure } = useModelState(creation);
  const { width, fontScale } = useWindowDimensions();
  const owner = sharedBy(machine, t);
  const isNarrow = fontScale > 1.4 || width / fontScale < 360;

  return (
    <Card style={styles.card} testID={`machine-picker-${machine.id}`}>
      <View style={styles.row}>
        <StatusDot size={9} tone="success" label={t('online')} />
        <MachineNameField name={machine.name} actions={actions} />
      </View>
      <View style={[styles.row, styles.facts]}>
        <Text step="metadata" tone="secondary" numberOfLines={1} style={styles.shrinks}>
          {machine.os}
        </Text>
        <VersionBadge machine={machine} />
      </View>
      {owner !== '' && (
        <Text step="metadata" tone="secondary" style={styles.owner}>
          {visibleName(owner)}
        </Text>
      )}
      <View style={isNarrow ? styles.stack : styles.row}>
        <AccessibleButton
          accessibilityLabel={directory}
          disabled={creating}
          onPress={creation.browse}
          onLongPress={() => alert(machine.name, directory)}
          style={({ pressed }) => [
            styles.directory,
            !isNarrow && styles.fills,
            pressed && styles.dimmed,
          ]}
          testID="machine-picker-directory"
        >
          <Icon name="folder-outline" size={18} tone="secondary" />
          <Text step="secondary" numberOfLines={1} style={styles.fills}>
            {getDirLabel(directory, t('home_dir'))}
          </Text>
          <Icon name="chevron-down" size={15} tone="tertiary" />
        </AccessibleButton>
        <Button
          pill
          label={t('start_new_project')}
          accessibilityHint={t('start_new_project_hint')}
          busy={creating}
          onPress={creation.create}
          onLongPress={() => alert(t('start_new_project'), t('start_new_project_hint'))}
          style={[styles.create, creating && styles.dimmed]}
          testID="machine-picker-create"
        />
      </View>
      <ErrorLine text={failure === '' ? t('error_unknown') : failure} />
      <ErrorLine text={actions.renameError} />
    </Card>
  );
}

const useStyles = themedStyles((colors) => ({
  card: { gap: 12, borderRadius: metrics.card.machineRadius },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  facts: { flexWrap: 'wrap', rowGap: 4, marginTop: -8, paddingLeft: 17 },
  owner: { marginTop: -8, paddingLeft: 17 },
  stack: { gap: 8 },
  fills: { flex: 1 },
  shrinks: { flexShrink: 1 },
  directory: {
    ...metrics.control,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
    backgroundColor: colors.surfaceHover,
  },
  create: {
    ...metrics.control,
    alignSelf: 'stretch',
    minWidth: 112,
    paddingHorizontal: 16,
  },
  dimmed: { opacity: 0.6 },
}));
