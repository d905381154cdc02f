import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { PlainMessageKey } from '@/i18n/keys';
import { ownValue } from '@/model/value/ownValue';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { ErrorLine } from '@/ui/status/ErrorLine';
import type { RoomAgentActionsState } from './roomAgentActions';

const FAILURES: Record<string, PlainMessageKey> = {
  room_agent_session_running: 'session_restart_running',
  room_agent_machine_offline: 'session_restart_offline',
  room_agent_no_active_task: 'agent_task_stop_not_running',
  agent_stop_failed: 'agent_task_stop_failed',
  room_agent_projection_pending: 'room_agent_projection_pending',
};

/** What the last action has come to, if not to what was wanted. */
export function AgentFeedback({
  state,
  onRetry,
}: {
  state: RoomAgentActionsState;
  onRetry(): void;
}) {
  const { t } = useTranslation();
  const { error, isBlocked, canRetry, busy } = state;
  if (!error) return null;
  const other = isBlocked ? 'room_agent_result_unknown' : 'spaces_manage_action_failed';
  return (
    <View style={styles.feedback} testID="desktop-agent-feedback">
      <ErrorLine text={t(ownValue(FAILURES, error) ?? other)} style={styles.words} />
      {canRetry && (
        <DesktopMachineAction compact label={t('retry')} busy={!!busy} onPress={onRetry} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  feedback: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1 },
});
