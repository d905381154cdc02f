import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { StatusCard } from '@/machines/card/StatusCard';
import { DirBrowser } from '@/machines/directory/DirBrowser';
import { type ReplyTest, type ReplyTestSetting, shownResult } from '@/machines/guide/replyTest';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { SetupRow } from '@/machines/setup/SetupRow';
import { SetupText } from '@/machines/setup/SetupText';
import { isAvailableAgentType } from '@/model/agent/agentAvailability';
import { getMachineAgentModels } from '@/projects/launch/agentModels';
import { LaunchModelSelector } from '@/projects/launch/LaunchModelSelector';
import { Field } from '@/ui/input/Field';
import { FieldLabel } from '@/ui/input/FieldLabel';
import { useModelState } from '@/ui/useModel';

/** Sends one test message to an agent, with a chosen directory and model. */
export function AgentPreparationTest(props: { test: ReplyTest; setting: ReplyTestSetting }) {
  const { test, setting } = props;
  const { machine, agentType, refreshing } = setting;
  const { t } = useTranslation();
  const state = useModelState(test);
  const [isBrowsing, setBrowsing] = useState(false);
  if (!isAvailableAgentType(agentType)) return null;

  const workDir = state.workDir.trim();
  const isLocked = state.running || refreshing;
  const models = getMachineAgentModels(machine, agentType);
  const result = shownResult(state, setting);

  return (
    <>
      <SetupText title>{t('ai_setup_test_title')}</SetupText>
      <SetupText>{t('ai_setup_test_hint')}</SetupText>
      <Field
        required
        label={t('agents_work_directory')}
        placeholder={t('agents_start_directory_placeholder')}
        value={state.workDir}
        onChangeText={test.setWorkDir}
        editable={!isLocked}
        autoCapitalize="none"
        autoCorrect={false}
        testID="reply-test-directory"
      />
      <SetupRow
        title={t('agents_browse_work_directory')}
        icon="folder-outline"
        disabled={isLocked}
        onPress={() => setBrowsing(true)}
      />
      {models.length > 0 && (
        <View style={styles.models}>
          <FieldLabel>{t('model')}</FieldLabel>
          <LaunchModelSelector
            agentType={agentType}
            models={models}
            selectedModel={state.modelId}
            onSelectModel={test.selectModel}
            allowDefaultSelection
            disabled={isLocked}
          />
        </View>
      )}
      <SetupRow
        title={t(state.running ? 'ai_setup_test_running' : 'ai_setup_test_action')}
        icon="chatbubble-outline"
        disabled={isLocked || !workDir || !machine.online || !isMachineOwner(machine)}
        onPress={test.run}
        testID="reply-test-send"
      />
      {result?.error && (
        <StatusCard
          tone="error"
          title={t(result.error)}
          text={t('ai_setup_test_failed_hint')}
          testID="reply-test-result"
        />
      )}
      {result && !result.error && (
        <StatusCard
          role="alert"
          tone="success"
          title={t('ai_setup_test_passed')}
          testID="reply-test-result"
        />
      )}
      {isBrowsing && (
        <DirBrowser
          machineId={machine.id}
          initialPath={workDir || undefined}
          onSelect={test.setWorkDir}
          onClose={() => setBrowsing(false)}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({ models: { gap: 8 } });
