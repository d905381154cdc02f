import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import { useListAnswer } from '@/model/account/listAnswers';
import type { Agent, AgentSessionLink } from '@/model/agent/agent';
import { getSessionLiveActivity, type Session, waitsForPerson } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { joinFacts } from '@/model/text/joinFacts';
import { listedName } from '@/projects/session-row/untitled';
import { useListedRooms } from '@/rooms/useListedRooms';
import { scheduleClient } from '@/schedules/scheduleClient';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { useModel } from '@/ui/useModel';
import { createConversationsWithTasks } from './conversationsWithTasks';

interface Conversation extends AgentSessionLink {
  /** Why the conversation is listed. */
  detail: string;
}

/**
 * The agent's conversations to which no room leads, but in which the agent works, waits for the person, or has scheduled
 * tasks. This happens if somebody else removes the agent from its room, or if the person deletes a dissolved room from
 * the list. The agent's page lists these conversations.
 */
export function useConversationsOutsideRooms({ sessions }: Agent): readonly Conversation[] {
  const { t } = useTranslation();
  const rooms = useListedRooms();
  const areRoomsKnown = useListAnswer('rooms') === 'answered';
  const withoutRoom = sessions.filter(
    ({ room }) =>
      !room ||
      room.status === 'detached' ||
      (areRoomsKnown && !rooms.some(({ id }) => id === room.roomId)),
  );
  const ids = withoutRoom.map(({ id }) => id).join(' ');
  const [withTasks, conversations] = useModel(
    () => createConversationsWithTasks(ids.split(' ').filter(Boolean), scheduleClient),
    [ids],
  );
  useFocusEffect(useCallback(() => void conversations.refresh(), [conversations]));
  const waiting = useSessionIds(({ activity }) => waitsForPerson(activity));
  const atWork = useSessionIds((session) => !!getSessionLiveActivity(session));
  return withoutRoom.flatMap((conversation) => {
    const { id } = conversation;
    const detail = joinFacts(
      waiting.includes(id) ? t('approval_pending_title') : atWork.includes(id) && t('working'),
      withTasks.includes(id) && t('schedules_title'),
    );
    return detail ? { ...conversation, detail } : [];
  });
}

const useSessionIds = (isWanted: (session: Session) => boolean): readonly string[] =>
  useSessionsStore(useShallow(({ sessions }) => sessions.filter(isWanted).map(({ id }) => id)));

interface Props {
  conversations: readonly Conversation[];
  onOpen(sessionId: string): void;
}

/** Rows that open these conversations. There the person can answer the agent, and end its scheduled tasks. */
export function ConversationsOutsideRooms({ conversations, onOpen }: Props) {
  const { t } = useTranslation();
  if (conversations.length === 0) return null;
  return (
    <View style={styles.conversations}>
      <Section title={t('agents_left_conversations')} testID="conversations-outside-rooms">
        {conversations.map(({ id, title, detail }) => (
          <Row
            key={id}
            icon="chatbubbles-outline"
            title={listedName({ title }, t)}
            detail={detail}
            onPress={() => onOpen(id)}
            testID={`conversation-outside-rooms-${id}`}
          />
        ))}
      </Section>
    </View>
  );
}

const styles = StyleSheet.create({ conversations: { paddingVertical: 16 } });
