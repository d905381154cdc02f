import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { AgentPreparationTest } from '@/machines/guide/AgentPreparationTest';
import { createPreparationCheck } from '@/machines/guide/preparationCheck';
import {
  getAgentPreparationLinks,
  getAgentPreparationState,
  isWindows,
  needsWindowsCodexHint,
  normalizeAgentType,
} from '@/machines/guide/preparationRules';
import { createReplyTest, type ReplyTestSetting } from '@/machines/guide/replyTest';
import { SetupCopy } from '@/machines/setup/SetupCopy';
import { SetupRow } from '@/machines/setup/SetupRow';
import { SetupText } from '@/machines/setup/SetupText';
import type { Machine } from '@/model/machine/machine';
import { subscribeAppActivity } from '@/platform/appState';
import { onHardwareBack } from '@/platform/backHandler';
import { openUrl } from '@/platform/openUrl';
import { getMachineAgentInfo } from '@/projects/launch/agentModels';
import { publicAddress } from '@/service/http/serverAddress';
import { useAuthStore } from '@/service/sign-in/authStore';
import { askMachine } from '@/sync/account/askMachine';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { Card } from '@/ui/list/Card';
import { useEscapeKey } from '@/ui/modal/useModalFocus';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { useModel } from '@/ui/useModel';

interface Props {
  machine: Machine;
  agentType: string;
  name: string;
  onBack(): void;
  /** Lets the machine detect its agents again, and updates the machine's record. */
  onRefresh(): Promise<void>;
}

/** Helps to install an agent's tool, to sign in to it, and to test it. */
export function AgentPreparationGuide(props: Props) {
  const { machine, name: agent, onBack } = props;
  const { t } = useTranslation();
  const [{ checking, checkFailed, refreshRevision }, { check, openLink }] = useModel(
    (inputs: () => Props) =>
      createPreparationCheck({
        machine: () => inputs().machine,
        onRefresh: () => inputs().onRefresh(),
        openUrl,
        subscribeAppActivity,
      }),
    [],
    { inputs: props },
  );
  // The guide is not a route of its own, so it handles the back button and Escape itself.
  useFocusEffect(
    useCallback(
      () =>
        onHardwareBack(() => {
          onBack();
          return true;
        }),
      [onBack],
    ),
  );
  useEscapeKey(true, onBack);

  const { os } = machine;
  const machineName = machine.name || t('machine');
  const type = normalizeAgentType(props.agentType);
  const accountId = useAuthStore(({ user }) => user?.id);
  const setting = { accountId, machine, agentType: type, refreshRevision, refreshing: checking };
  // Created here and not in the test's own view, which is unmounted while the machine is offline. `select`
  // keeps the guide from being redrawn when the test changes.
  const [, test] = useModel(
    (inputs: () => ReplyTestSetting) => createReplyTest(inputs, askMachine),
    [],
    { inputs: setting, select: () => null },
  );
  const info = getMachineAgentInfo(machine, type);
  const state = getAgentPreparationState(machine, type, info);
  const version = info?.runtime?.cliVersion;
  const {
    install = publicAddress('/#agents'),
    login = publicAddress('/docs#ai-setup'),
    command,
  } = getAgentPreparationLinks(type) ?? {};
  const failure = (
    <ErrorLine text={checkFailed ? t('ai_setup_check_failed') : ''} style={styles.error} />
  );

  return (
    <Screen
      grouped
      header={<AppPageHeader narrow title={agent} onBack={onBack} />}
      contentStyle={styles.column}
      testID="agent-guide-screen"
    >
      <Card>
        <Text role="heading" step="sectionTitle" testID="agent-guide-state">
          {t(checking ? 'ai_setup_checking' : `ai_setup_state_${state}`)}
        </Text>
        <Text selectable step="metadata" tone="muted">
          {t('ai_setup_target', { name: machineName, os })}
          {version ? `\n${t('ai_setup_tool_version', { version })}` : ''}
        </Text>
        <Text selectable step="secondary" tone="secondary">
          {t(`ai_setup_help_${state}`)}
        </Text>
      </Card>
      {state === 'offline' || state === 'owner' ? (
        failure
      ) : (
        <>
          <SetupText title>{t('ai_setup_step_install')}</SetupText>
          <SetupText>{t(isWindows(os) ? 'ai_setup_windows' : 'ai_setup_unix')}</SetupText>
          {needsWindowsCodexHint(os, type, state) && (
            <>
              <SetupText>{t('ai_setup_codex_windows')}</SetupText>
              <SetupText>{t('ai_setup_codex_wsl')}</SetupText>
            </>
          )}
          <SetupRow
            title={t('ai_setup_official_install', { agent })}
            icon="open-outline"
            onPress={() => openLink(install)}
          />

          <SetupText title>{t('ai_setup_step_login')}</SetupText>
          <SetupText>
            {t(command ? 'ai_setup_login_hint' : 'ai_setup_login_hint_without_command', { agent })}
          </SetupText>
          {command && <SetupCopy isCommand value={command} label={t('copy')} />}
          <SetupRow
            title={t('ai_setup_official_login')}
            icon="open-outline"
            onPress={() => openLink(login)}
          />
          <SetupText>{t('ai_setup_account_limits')}</SetupText>
          <SetupRow
            title={t(checking ? 'ai_setup_checking' : 'ai_setup_check_again')}
            icon="refresh"
            disabled={checking}
            onPress={check}
            testID="agent-guide-check"
          />
          {failure}
          <SetupText>{t('ai_setup_first_task')}</SetupText>

          {state !== 'missing' && state !== 'version' && (
            <AgentPreparationTest test={test} setting={setting} />
          )}

          <SetupText title>{t('ai_setup_optional_ai')}</SetupText>
          <SetupText>{t('ai_setup_optional_hint')}</SetupText>
          <SetupCopy
            collapsible
            label={t('ai_setup_copy_prompt')}
            value={t('ai_setup_prompt', { agent, machine: machineName, os, install, login, type })}
          />
        </>
      )}
      <SetupRow title={t('ai_setup_continue')} icon="arrow-undo-outline" onPress={onBack} />
    </Screen>
  );
}

const styles = StyleSheet.create({
  column: { maxWidth: metrics.page.narrowWidth, gap: 12 },
  error: { paddingHorizontal: 4 },
});
