import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import type { Agent, AgentSessionLink } from '@/model/agent/agent';
import { waitsForPerson } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { joinFacts } from '@/model/text/joinFacts';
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
 * The agent's conversations that serve no room, but still have scheduled tasks or wait for the person. This happens if
 * somebody else removes the agent from its room. No room leads to these conversations any more, so the agent's page lists
 * them.
 */
export function useConversationsOutsideRooms({ sessions }: Agent): readonly Conversation[] {
  const { t } = useTranslation();
  const withoutRoom = sessions.filter(({ room }) => !room || room.status === 'detached');
  const ids = withoutRoom.map(({ id }) => id).join(' ');
  const [withTasks, conversations] = useModel(
    () => createConversationsWithTasks(ids.split(' ').filter(Boolean), scheduleClient),
    [ids],
  );
  useFocusEffect(useCallback(() => void conversations.refresh(), [conversations]));
  const waiting = useSessionsStore(
    useShallow((listed) =>
      listed.sessions.filter(({ activity }) => waitsForPerson(activity)).map(({ id }) => id),
    ),
  );
  return withoutRoom.flatMap((conversation) => {
    const { id } = conversation;
    const detail = joinFacts(
      waiting.includes(id) && t('approval_pending_title'),
      withTasks.includes(id) && t('schedules_title'),
    );
    return detail ? { ...conversation, detail } : [];
  });
}

interface Props {
  conversations: readonly Conversation[];
  onOpen(sessionId: string): void;
}

/** Opens these conversations. Their details show the scheduled tasks. */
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
            title={title || t('untitled_conversation')}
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
