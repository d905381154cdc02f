import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { Agent, AgentSessionLink } from '@/model/agent/agent';
import { scheduleClient } from '@/schedules/scheduleClient';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { useModel } from '@/ui/useModel';
import { createConversationsWithTasks } from './conversationsWithTasks';

/**
 * The agent's conversations that serve no room, but still have scheduled tasks. This happens if somebody else removes the
 * agent from its room. No room leads to these tasks any more, so the agent's page lists the conversations.
 */
export function useLeftConversations({ sessions }: Agent): readonly AgentSessionLink[] {
  const withoutRoom = sessions.filter(({ room }) => !room || room.status === 'detached');
  const ids = withoutRoom.map(({ id }) => id).join(' ');
  const [listed, conversations] = useModel(
    () => createConversationsWithTasks(ids.split(' ').filter(Boolean), scheduleClient),
    [ids],
  );
  useFocusEffect(useCallback(() => void conversations.refresh(), [conversations]));
  return withoutRoom.filter(({ id }) => listed.includes(id));
}

interface Props {
  conversations: readonly AgentSessionLink[];
  onOpen(sessionId: string): void;
}

/** Opens these conversations, whose details show the scheduled tasks. */
export function LeftConversations({ conversations, onOpen }: Props) {
  const { t } = useTranslation();
  if (conversations.length === 0) return null;
  return (
    <View style={styles.conversations}>
      <Section title={t('schedules_title')} testID="left-conversations">
        {conversations.map(({ id, title }) => (
          <Row
            key={id}
            icon="time-outline"
            title={title || t('untitled_conversation')}
            detail={t('agents_left_conversation')}
            onPress={() => onOpen(id)}
            testID={`left-conversation-${id}`}
          />
        ))}
      </Section>
    </View>
  );
}

const styles = StyleSheet.create({ conversations: { paddingVertical: 16 } });
