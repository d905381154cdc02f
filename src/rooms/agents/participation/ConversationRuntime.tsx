/*
 * Draws a row that folds the runtime facts of a session in and out, or nothing if roomAgentRuntime
 * reports no difference.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { RuntimeFacts } from './RuntimeFacts';
import { type RoomAgentSnapshot, roomAgentRuntime } from './roomAgentSnapshot';

/** Program, model and folder of the agent's session, if they differ from the agent's settings. */
export function ConversationRuntime({ data }: { data: RoomAgentSnapshot }) {
  const { t } = useTranslation();
  const [expanded, setExpanded] = useState(false);
  // This has to stay below the hooks, because React needs them called in the same order on each
  // render.
  if (!roomAgentRuntime(data).different) return null;
  return (
    <Section>
      <Row
        title={t('agent_participation_current_runtime')}
        expanded={expanded}
        onPress={() => setExpanded(!expanded)}
        testID="participation-runtime"
      />
      {expanded && <RuntimeFacts data={data} />}
    </Section>
  );
}
