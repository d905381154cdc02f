import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { MachineToolsState } from '@/machines/tools/machineTools';
import { describeCapabilities } from '@/machines/tools/toolTexts';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import type { ExternalAgentSession, MachineAgentInfo } from '@/model/machine/machine';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';

interface Props {
  agent: MachineAgentInfo;
  state: MachineToolsState;
  owner: boolean;
  machineOnline: boolean;
  /** Whether another dialog is open above this one. */
  suspended: boolean;
  onClose(): void;
  isImported(session: ExternalAgentSession): boolean;
  onImport(session: ExternalAgentSession): void;
}

/** Shows what an agent can do, and its sessions that were started outside of the app. */
export function AgentDetailDialog(props: Props) {
  const { agent, state, onClose } = props;
  const { t } = useTranslation();
  const close = useRef<View>(null);
  const { listSessions, loadSession } = agent.acpCapabilities ?? {};
  const failure = state.detailFailure;
  const isImporting = state.importingId !== null;

  return (
    <DesktopDialog
      title={getAgentDisplayName(agent.type, agent.display?.name)}
      busy={isImporting}
      suspended={props.suspended}
      initialFocusRef={close}
      onClose={onClose}
    >
      <View style={styles.body} testID="desktop-tool-detail">
        <Text step="desktop.metadata" tone="secondary" style={styles.version}>
          {t('machine_agent_detail_version', { version: agent.display?.version || t('unknown') })}
        </Text>
        <View style={styles.capabilities}>
          <Text role="heading" step="desktop.sectionTitle" tone="secondary">
            {t('acp_capabilities_title')}
          </Text>
          <Text step="desktop.body">{describeCapabilities(agent, t)}</Text>
        </View>
        <ExternalSessions {...props} />
        {listSessions && !loadSession && (
          <Text step="desktop.metadata" tone="secondary">
            {t('acp_external_resume_only')}
          </Text>
        )}
        <ErrorLine text={failure && (failure.text || t(failure.key))} />
        <View style={styles.buttons}>
          <DesktopMachineAction
            compact
            actionRef={close}
            label={t('close')}
            disabled={isImporting}
            onPress={onClose}
          />
        </View>
      </View>
    </DesktopDialog>
  );
}

function ExternalSessions({ agent, state, owner, machineOnline, ...rows }: Props) {
  const { t } = useTranslation();
  const { sessions, loadingSessions, importingId, detailFailure } = state;
  const { listSessions, loadSession } = agent.acpCapabilities ?? {};
  const hasListFailed = detailFailure?.key === 'acp_external_sessions_failed';
  const reason = !owner
    ? 'machine_detail_granted_access_hint'
    : !machineOnline
      ? 'machine_offline'
      : !listSessions
        ? 'acp_external_sessions_unsupported'
        : null;

  // The dialog shows the failure itself, below this section.
  if (!reason && hasListFailed) return null;
  return (
    <Section title={t('acp_external_sessions_title')}>
      {reason && <Row titleTone="secondary" title={t(reason)} />}
      {!reason && loadingSessions && <LoadState compact state="loading" />}
      {!reason && !loadingSessions && sessions.length === 0 && (
        <Row titleTone="secondary" title={t('acp_external_sessions_empty')} />
      )}
      {!reason &&
        sessions.map((session) => (
          <Row
            key={session.agentSessionId}
            title={session.title || t('acp_external_session_untitled')}
            detail={session.cwd}
            busy={importingId === session.agentSessionId}
            disabled={!(loadSession || rows.isImported(session)) || importingId !== null}
            onPress={() => rows.onImport(session)}
            testID={`desktop-external-${session.agentSessionId}`}
          />
        ))}
    </Section>
  );
}

const styles = StyleSheet.create({
  body: { gap: 16 },
  version: { paddingLeft: 4 },
  capabilities: { gap: 4, paddingLeft: 4 },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end' },
});
