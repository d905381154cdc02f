import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getAgentLaunchLabel } from '@/machines/launchLabels';
import type { MachineAgentModel } from '@/model/machine/machine';
import { ChoiceChip, ChoiceGroup } from '@/ui/input/ChoiceChip';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { getFirstModel, modelName, shouldUseCollapsedModelSelector } from './agentModels';
import { getRecentLaunchModels, recordRecentLaunchModel } from './launchMemory';
import { ModelSelectorSheet } from './ModelSelectorSheet';
import { listModelChoices, type ModelChoice } from './modelChoices';
import { useOnlyModel } from './useOnlyModel';

interface Props {
  agentType: string;
  models: readonly MachineAgentModel[];
  selectedModel: string | null | undefined;
  /** Called with null only if `allowDefaultSelection` is set. */
  onSelectModel: (modelId: string | null) => void;
  disabled?: boolean;
  /** Offers the agent's default model as a choice whose value is null. */
  allowDefaultSelection?: boolean;
  defaultOptionLabel?: string;
  /** If there is only one model, it is selected without a press. True by default. */
  selectsOnlyModel?: boolean;
}

/** Shows a few models as chips. If there are more, one row opens a searchable sheet with all of them. */
export function LaunchModelSelector(props: Props) {
  const { agentType, models, selectedModel, onSelectModel } = props;
  const { disabled = false, selectsOnlyModel = true } = props;
  const { t } = useTranslation();
  const [isSheetOpen, setSheetOpen] = useState(false);
  const defaultLabel = props.allowDefaultSelection
    ? (props.defaultOptionLabel ?? t('agents_default_model'))
    : undefined;
  const choices = listModelChoices(models, selectedModel, defaultLabel);
  const current = choices.find(({ selected }) => selected) ?? choices[0];
  useOnlyModel(choices, selectsOnlyModel, onSelectModel);

  function select({ id, value }: ModelChoice): void {
    recordRecentLaunchModel(agentType, id, getFirstModel(choices)?.id);
    onSelectModel(value);
  }

  function selectInSheet(modelId: string): void {
    const choice = choices.find(({ id }) => id === modelId);
    if (!choice) return;
    select(choice);
    setSheetOpen(false);
  }

  if (!shouldUseCollapsedModelSelector(choices.length)) {
    return (
      <ChoiceGroup label={t('model')}>
        {choices.map((choice) => (
          <ChoiceChip
            key={choice.id}
            label={modelName(choice)}
            selected={choice.selected}
            disabled={disabled}
            onPress={() => select(choice)}
            testID={`model-chip-${choice.id}`}
          />
        ))}
      </ChoiceGroup>
    );
  }
  return (
    <>
      <Section>
        <Row
          title={current ? modelName(current) : t('model')}
          titleLines={1}
          accessibilityLabel={t('model_selector_title')}
          accessibilityHint={current && modelName(current)}
          disabled={disabled}
          onPress={() => setSheetOpen(true)}
          testID="model-selector-row"
        />
      </Section>
      <ModelSelectorSheet
        isOpen={isSheetOpen}
        onClose={() => setSheetOpen(false)}
        agentLabel={getAgentLaunchLabel(agentType)}
        models={choices}
        effectiveModelId={current?.id}
        selectBusy={disabled}
        onSelectModel={selectInSheet}
        searchable
        recentModelIds={getRecentLaunchModels(
          agentType,
          choices.map(({ id }) => id),
        )}
      />
    </>
  );
}
