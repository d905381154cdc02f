import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useIsDetectingAgents } from '@/model/machine/agentDetections';
import { ChoiceChip, ChoiceGroup } from '@/ui/input/ChoiceChip';
import { Text } from '@/ui/Text';
import { LaunchModelSelector } from './LaunchModelSelector';
import type { MachineLaunch } from './machineLaunch';
import type { MachineLaunchView } from './useMachineLaunchState';

interface Props {
  state: MachineLaunchView;
  launch: MachineLaunch;
  /** Shown at the end of the agents' heading. */
  agentsAction?: ReactNode;
}

export function LaunchChoices({ state, launch, agentsAction }: Props) {
  const { t } = useTranslation();
  const { selectedAgent, availableModels, launching } = state;
  const isDetecting = useIsDetectingAgents(state.machine.id);
  return (
    <>
      <View style={styles.part}>
        <View style={styles.heading}>
          <Text role="heading" step="metadata" tone="secondary">
            {t('agents_runtime')}
          </Text>
          <View style={styles.action}>{agentsAction}</View>
        </View>
        {state.agentList.length === 0 && (
          <Text step="secondary" tone="secondary" aria-live="polite" testID="launch-no-agents">
            {t(isDetecting ? 'machine_agents_detecting' : 'device_auth_no_agents')}
          </Text>
        )}
        <ChoiceGroup label={t('agents_runtime')}>
          {state.agentList.map((agentType) => (
            <ChoiceChip
              key={agentType}
              label={state.getAgentLabel(agentType)}
              selected={agentType === selectedAgent}
              disabled={launching}
              onPress={() => launch.handleAgentSelect(agentType)}
              testID={`agent-chip-${agentType}`}
            />
          ))}
        </ChoiceGroup>
      </View>
      {availableModels.length > 0 && (
        <View style={styles.part}>
          <Text role="heading" step="metadata" tone="secondary">
            {t('model')}
          </Text>
          <LaunchModelSelector
            agentType={selectedAgent}
            models={availableModels}
            selectedModel={state.selectedModel}
            disabled={launching}
            onSelectModel={launch.handleModelSelect}
          />
        </View>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  part: { gap: 8 },
  // The row is as high as its button, because Android ignores touches outside the parent's bounds. The
  // negative margins take the additional height back.
  heading: {
    minHeight: 48,
    marginVertical: -14,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
  },
  action: { marginRight: -8 },
});
