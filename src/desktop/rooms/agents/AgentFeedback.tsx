import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { ownValue } from '@/model/value/ownValue';
import { AGENT_ACTION_FAILURES } from '@/rooms/agents/participation/actionTexts';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { ErrorLine } from '@/ui/status/ErrorLine';
import type { RoomAgentActionsState } from './roomAgentActions';

/** Explains why the last action has failed. */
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
  const fallback = isBlocked ? 'room_agent_result_unknown' : 'spaces_manage_action_failed';
  return (
    <View style={styles.feedback} testID="desktop-agent-feedback">
      <ErrorLine
        text={t(ownValue(AGENT_ACTION_FAILURES, error) ?? fallback)}
        style={styles.words}
      />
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
