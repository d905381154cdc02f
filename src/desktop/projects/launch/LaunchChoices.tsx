import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, StyleSheet } from 'react-native';
import type { MachineAgentModel } from '@/model/machine/machine';
import {
  isModelSelected,
  modelName,
  modelSelectionValue,
  shouldUseCollapsedModelSelector,
} from '@/projects/launch/agentModels';
import { DesktopLabelled } from '@/ui/desktop/DesktopLabelled';
import { DesktopRadioGroup } from '@/ui/desktop/DesktopRadioGroup';
import { Text } from '@/ui/Text';
import { useLatest } from '@/ui/useLatest';
import { buildDesktopLaunchModelOptions } from './launchModels';

interface AgentProps {
  agents: readonly string[];
  selected: string;
  disabled: boolean;
  getLabel(agentType: string): string;
  onSelect(agentType: string): void;
}

export function DesktopAgentChoices({ agents, selected, getLabel, ...group }: AgentProps) {
  const { t } = useTranslation();
  const label = t('desktop_machine_tools');
  return (
    <DesktopLabelled label={label}>
      <DesktopRadioGroup
        label={label}
        options={agents.map((id) => ({ id, label: getLabel(id) }))}
        value={selected}
        disabled={group.disabled}
        onChange={group.onSelect}
        testID="desktop-launch-agents"
      />
    </DesktopLabelled>
  );
}

interface ModelProps {
  models: readonly MachineAgentModel[];
  /** Null: the default model. */
  selected: string | null;
  disabled: boolean;
  onSelect(modelId: string | null): void;
  /** Says in words what leaves no choice. */
  compact?: boolean;
  autoSelectOnlyModel?: boolean;
}

export function DesktopModelChoices({ models, selected, disabled, onSelect, ...look }: ModelProps) {
  const { compact = false, autoSelectOnlyModel = true } = look;
  const { t } = useTranslation();
  const defaultLabel = t('agents_default_model');
  const options = buildDesktopLaunchModelOptions(models, defaultLabel);
  const chosen = options.find((option) => isModelSelected(option, selected));

  const only = options.length === 1 && !chosen ? options[0] : undefined;
  const choose = useLatest(onSelect);
  useEffect(() => {
    if (autoSelectOnlyModel && only) choose()(modelSelectionValue(only));
  }, [autoSelectOnlyModel, only, choose]);

  const label = t('model');
  if (compact && (models.length === 0 || (options.length === 1 && chosen))) {
    return (
      <DesktopLabelled label={label}>
        <Text selectable step="desktop.body">
          {models[0] ? modelName(models[0]) : selected || defaultLabel}
        </Text>
      </DesktopLabelled>
    );
  }
  return (
    <DesktopLabelled label={label}>
      <ScrollView style={shouldUseCollapsedModelSelector(options.length) && styles.long}>
        <DesktopRadioGroup
          label={label}
          options={options.map((option) => ({
            id: option.id,
            label: modelName(option),
            detail: compact ? undefined : option.description || option.provider,
          }))}
          value={chosen?.id ?? null}
          disabled={disabled}
          onChange={(id) => {
            const option = options.find((candidate) => candidate.id === id);
            if (option) onSelect(modelSelectionValue(option));
          }}
          testID="desktop-launch-models"
        />
      </ScrollView>
    </DesktopLabelled>
  );
}

const styles = StyleSheet.create({ long: { maxHeight: 224 } });
