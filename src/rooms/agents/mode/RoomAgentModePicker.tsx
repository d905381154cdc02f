/*
 * Loads the user's agent in a room and lets the person switch its work mode. The model supplies
 * the member, and the component shows a retry view, a loading view or the list of modes. A choice
 * goes to the model's `choose`; the mode being saved and a possible error come back as state and
 * are drawn in and below the list.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useAccountId } from '@/agents/agentPorts';
import { visibleName } from '@/model/text/visibleText';
import { accountRoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { MemberAvatar } from '@/rooms/members/MemberAvatar';
import type { RoomAgentModeTarget } from '@/rooms/workspace/RoomAgentModeContext';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import { createModePicker } from './modePicker';
import { WorkModeList } from './WorkModeList';
import { canChangeRoomAgentMode } from './workModes';

/** Changes the work mode of the user's own agent in a room. The caller draws the sheet around it. */
export function RoomAgentModePicker({ target }: { target: RoomAgentModeTarget }) {
  const { roomId, roomName, agentIdentityId, sessionId } = target;
  const { t } = useTranslation();
  const accountId = useAccountId();
  // The session is part of the model's identity: if the agent gets another one, a new model is
  // made for it and nothing carries over from the old one.
  const [{ member, loadFailed, pending, failure }, picker] = useModel(
    () =>
      createModePicker(accountRoomAgentPorts(accountId), { roomId, agentIdentityId, sessionId }),
    [accountId, roomId, agentIdentityId, sessionId],
  );

  // Tested before `member`, because with both a failure and no member the person needs the retry
  // button and not a lasting loading view.
  if (loadFailed) {
    const text = t('spaces_agent_mode_load_failed');
    return <LoadState compact state="failed" text={text} onRetry={picker.load} />;
  }
  if (!member) return <LoadState state="loading" style={styles.loading} />;
  // If the mode can't be changed, the list stays visible but disabled, with a warning above it, so
  // the person can still see the present mode.
  const canChange = canChangeRoomAgentMode(member, accountId);
  // Without an own binding the list's value is undefined and no mode is checked. `failure` is a
  // translation key, so it is translated only if there is one.
  return (
    <View style={styles.picker} testID="work-mode-picker">
      <View style={styles.identity}>
        <MemberAvatar member={member} size={34} />
        <View style={styles.words}>
          <Text numberOfLines={1}>{member.displayAlias}</Text>
          {roomName ? (
            <Text step="metadata" tone="secondary" numberOfLines={1}>
              {visibleName(roomName)}
            </Text>
          ) : null}
        </View>
      </View>
      {!canChange && (
        <Text step="secondary" tone="warning">
          {t('spaces_agent_mode_binding_unavailable')}
        </Text>
      )}
      <WorkModeList
        value={member.ownBinding?.activationMode}
        pending={pending}
        disabled={!canChange}
        onChoose={picker.choose}
      />
      <ErrorLine text={failure && t(failure)} />
    </View>
  );
}

const styles = StyleSheet.create({
  // The height of the loaded content, so that the sheet does not jump.
  loading: { minHeight: 224 },
  picker: { gap: 12 },
  identity: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 4 },
  words: { flex: 1 },
});
