import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { AgentAvatar } from '@/agents/AgentAvatar';
import type { Agent } from '@/model/agent/agent';
import { visibleName } from '@/model/text/visibleText';
import { Text, type TextStep } from '@/ui/Text';
import {
  type AgentRoomParticipationSummary,
  formatAgentRoomParticipationCompact,
} from './agentListRules';
import { participationTone } from './describeAgent';

interface Props {
  agent: Pick<Agent, 'displayName' | 'avatar'>;
  isOffline: boolean;
  rooms: AgentRoomParticipationSummary;
  /** Shown below the name while the agent waits for the person's answer. */
  question?: string | false;
  avatarSize: number;
  nameStep: TextStep;
  nameStyle?: StyleProp<TextStyle>;
  roomsStep: TextStep;
}

/** An agent in a list: its picture, its name, and in how many of its rooms it is active ("1/3"). */
export function AgentLine({ agent, isOffline, rooms, question, avatarSize, ...texts }: Props) {
  const { displayName: name, avatar } = agent;
  return (
    <>
      <AgentAvatar name={name} avatar={avatar} size={avatarSize} offline={isOffline} />
      <View style={styles.name}>
        <Text
          step={texts.nameStep}
          tone={isOffline ? 'secondary' : 'primary'}
          numberOfLines={1}
          style={texts.nameStyle}
        >
          {visibleName(name)}
        </Text>
        {question && (
          <Text step={texts.roomsStep} tone="brand" numberOfLines={1}>
            {question}
          </Text>
        )}
      </View>
      <Text
        step={texts.roomsStep}
        tone={participationTone(rooms)}
        numberOfLines={1}
        style={styles.rooms}
      >
        {formatAgentRoomParticipationCompact(rooms)}
      </Text>
    </>
  );
}

const styles = StyleSheet.create({
  name: { flex: 1 },
  rooms: { maxWidth: '45%', fontVariant: ['tabular-nums'] },
});
