import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import type { MachineToolsModel, MachineToolsState } from '@/machines/tools/machineTools';
import { describeCapabilities } from '@/machines/tools/toolTexts';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { FloatingSheet } from '@/ui/modal/FloatingSheet';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';

interface Props {
  isOwner: boolean;
  state: MachineToolsState;
  tools: MachineToolsModel;
}

/** The abilities of an ACP agent, and its sessions from outside the app. */
export function AgentDetailDialog({ isOwner, state, tools }: Props) {
  const { t } = useTranslation();
  const { detail, detailFailure: failure } = state;
  if (!detail) return null;
  // A failure without a text of its own is named here only if it is a failed import. If the sessions couldn't
  // be loaded, their list says so itself.
  const reason =
    failure?.text || (failure?.key === 'acp_external_import_failed' ? t(failure.key) : '');

  return (
    <FloatingSheet
      visible
      title={getAgentDisplayName(detail.type, detail.display?.name)}
      onClose={tools.closeDetail}
      footer={<ErrorLine text={reason} style={styles.error} />}
      testID="machine-tool-detail"
    >
      <Text step="secondary" tone="secondary" style={styles.version}>
        {t('machine_agent_detail_version', { version: detail.display?.version || t('unknown') })}
      </Text>
      <Section title={t('acp_capabilities_title')}>
        <Text step="secondary" style={styles.words}>
          {describeCapabilities(detail, t)}
        </Text>
      </Section>
      {isOwner && detail.acpCapabilities?.listSessions ? (
        <ExternalSessions state={state} tools={tools} />
      ) : (
        <Text step="metadata" tone="secondary" style={styles.note}>
          {t(isOwner ? 'acp_external_sessions_unsupported' : 'machine_detail_granted_access_hint')}
        </Text>
      )}
    </FloatingSheet>
  );
}

function ExternalSessions({ state, tools }: Omit<Props, 'isOwner'>) {
  const { t } = useTranslation();
  const { detail, sessions, loadingSessions, importingId, detailFailure } = state;
  const canImport = !!detail?.acpCapabilities?.loadSession;
  const isUnknown = detailFailure?.key === 'acp_external_sessions_failed';
  return (
    <Section
      title={t('acp_external_sessions_title')}
      note={canImport ? undefined : t('acp_external_resume_only')}
    >
      {loadingSessions && <LoadState compact state="loading" />}
      {!loadingSessions && sessions.length === 0 && (
        <Text step="secondary" tone="muted" style={styles.words}>
          {t(isUnknown ? 'acp_external_sessions_failed' : 'acp_external_sessions_empty')}
        </Text>
      )}
      {sessions.map((session) => {
        const title = session.title || t('acp_external_session_untitled');
        const busy = importingId === session.agentSessionId;
        const isImported = tools.isImported(session);
        return (
          <Row
            key={session.agentSessionId}
            title={title}
            titleLines={1}
            detail={session.cwd}
            detailLines={1}
            busy={busy}
            disabled={!(canImport || isImported) || (!!importingId && !busy)}
            accessibilityLabel={
              isImported ? title : `${title} ${t('acp_external_takeover_action')}`
            }
            onPress={() => tools.importSession(session)}
          />
        );
      })}
    </Section>
  );
}

const styles = StyleSheet.create({
  version: { paddingHorizontal: 8 },
  words: { padding: 16 },
  error: { paddingHorizontal: 28, paddingTop: 8, paddingBottom: 16 },
  note: { paddingHorizontal: 16, paddingBottom: 4 },
});
