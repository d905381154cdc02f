import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet } from 'react-native';
import { getAgentLaunchLabel } from '@/machines/launchLabels';
import type { Machine } from '@/model/machine/machine';
import type { ProjectGroup } from '@/model/project/projectGroups';
import { Icon } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { Text } from '@/ui/Text';
import { findModel, getMachineAgentModels } from './agentModels';

interface Props {
  machine: Machine;
  project: ProjectGroup;
  isDefault: boolean;
  saving: boolean;
  onSave: () => void;
}

/** The project's default agent and model, and a button that makes the current choice the default. */
export function ProjectDefaultsCard({ machine, project, isDefault, ...save }: Props) {
  const { t } = useTranslation();
  const [showsHint, setShowsHint] = useState(false);
  const { defaultAgentType: agentType, defaultModelId: modelId } = project;
  const model = findModel(getMachineAgentModels(machine, agentType ?? ''), modelId);
  const modelLabel = model?.name || modelId || t('project_default_agent_model');

  return (
    <Card style={styles.card}>
      <Pressable
        role="button"
        accessibilityLabel={t(
          showsHint ? 'project_default_help_hide' : 'project_default_help_show',
        )}
        aria-expanded={showsHint}
        onPress={() => setShowsHint(!showsHint)}
        style={styles.title}
        testID="project-defaults-help"
      >
        <Text step="compactAction">{t('project_default_config')}</Text>
        <Icon name={showsHint ? 'help-circle' : 'help-circle-outline'} size={18} tone="tertiary" />
      </Pressable>
      {showsHint && (
        <Text step="metadata" tone="secondary" style={styles.hint}>
          {t('project_default_config_hint')}
        </Text>
      )}
      <Text step="secondary" tone={agentType ? 'primary' : 'muted'} testID="project-defaults">
        {agentType
          ? `${getAgentLaunchLabel(agentType)} · ${modelLabel}`
          : t('project_default_unset')}
      </Text>
      <Button
        pill
        tone="secondary"
        icon={isDefault ? 'checkmark' : 'bookmark-outline'}
        label={t(isDefault ? 'project_default_saved' : 'project_set_default')}
        busy={save.saving}
        disabled={isDefault}
        onPress={save.onSave}
        style={styles.save}
        testID="project-set-default-button"
      />
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { gap: 0, paddingTop: 4 },
  title: { minHeight: 44, flexDirection: 'row', alignItems: 'center', gap: 6 },
  hint: { marginBottom: 8 },
  save: { alignSelf: 'stretch', marginTop: 12, borderRadius: 12 },
});
