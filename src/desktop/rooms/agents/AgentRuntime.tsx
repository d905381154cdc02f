import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { RuntimeFacts } from '@/rooms/agents/participation/RuntimeFacts';
import {
  type RoomAgentSnapshot,
  roomAgentRuntime,
} from '@/rooms/agents/participation/roomAgentSnapshot';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';

/** The settings that the agent's session uses. Shown only if they differ from the agent's own settings. */
export function AgentRuntime({ data }: { data: RoomAgentSnapshot }) {
  const { t } = useTranslation();
  const [expanded, setExpanded] = useState(false);
  if (!roomAgentRuntime(data).different) return null;
  return (
    <Section>
      <Row
        title={t('agent_participation_current_runtime')}
        expanded={expanded}
        onPress={() => setExpanded(!expanded)}
      />
      {expanded && <RuntimeFacts data={data} />}
    </Section>
  );
}
