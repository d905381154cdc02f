/*
 * Turns a room id and an optional agent id from the route into the settings page of one agent. The
 * choice model loads the user's agents in the room; if it is clear which one is meant, the model's
 * callback replaces this screen at once. Otherwise the agents appear as rows, and a tap takes the
 * same `open` path. Loading is tied to focus, and the model's status decides between the loading,
 * failed, empty and list views.
 */
import { router, useFocusEffect, useLocalSearchParams, useNavigation } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { useAccountId } from '@/agents/agentPorts';
import type { RoomMember } from '@/model/room/room';
import { accountRoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { MemberAvatar } from '@/rooms/members/MemberAvatar';
import { roomAgentSettingsHref } from '@/rooms/workspace/roomAgentScope';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { LoadState } from '@/ui/status/LoadState';
import { useModel } from '@/ui/useModel';
import { createAgentChoice } from './agentChoice';

type Params = { roomId: string; agentIdentityId: string };

/** Opens the agent's page in place of this screen, so that "back" doesn't lead here. */
const open = (roomId: string, agent: RoomMember) =>
  router.replace(roomAgentSettingsHref(roomId, [agent], agent.ownerUserId));

/** Opens the settings of the user's agent in a room. If there are several, the person chooses. */
export function RoomAgentSettingsScreen() {
  // A missing parameter becomes an empty string. Without a room id the load ends as failed and
  // sends no request; without an agent id an only agent is still opened.
  const { roomId = '', agentIdentityId = '' } = useLocalSearchParams<Params>();
  const { t } = useTranslation();
  const accountId = useAccountId();
  const navigation = useNavigation();
  const goBack = useGoBack('/(main)/spaces');
  const [{ status, agents }, choice] = useModel(
    () =>
      createAgentChoice(
        { ...accountRoomAgentPorts(accountId), listMembers: roomAccountClient.listMembers },
        { roomId, agentIdentityId },
        // The list may load again while another screen lies on top of this one.
        (agent) => navigation.isFocused() && open(roomId, agent),
      ),
    [accountId, roomId, agentIdentityId, navigation],
  );
  // `focus` starts a load and returns its cancel function, which runs when the screen loses focus.
  // The function stays the same as long as the model does, so a mere render doesn't load again.
  useFocusEffect(choice.focus);

  // The order of the checks matters: a failed load also leaves `agents` empty, so testing for
  // emptiness first would claim that the room has no agents and offer no retry.
  return (
    <Screen
      grouped
      header={<AppPageHeader title={t('agent_participation_title')} onBack={goBack} />}
      testID="room-agent-settings-screen"
    >
      {status === 'loading' ? (
        <LoadState state="loading" />
      ) : status === 'failed' ? (
        <LoadState
          state="failed"
          text={t('agent_participation_load_failed')}
          onRetry={choice.load}
        />
      ) : agents.length === 0 ? (
        <LoadState state="empty" icon="sparkles-outline" text={t('room_workspace_no_agents')} />
      ) : (
        <Section title={t('agent_participation_choose')}>
          {agents.map((agent) => (
            <Row
              key={agent.id}
              leading={<MemberAvatar member={agent} size={40} />}
              title={agent.displayAlias}
              titleLines={1}
              onPress={() => open(roomId, agent)}
              style={styles.row}
              testID={`room-agent-${agent.agentIdentityId}`}
            />
          ))}
        </Section>
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({ row: { gap: 12 } });
