import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType, View } from 'react-native';
import { AgentAvatar } from '@/agents/AgentAvatar';
import { agentFacts } from '@/agents/detail/summarizeAgent';
import type { Agent } from '@/model/agent/agent';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { visibleName } from '@/model/text/visibleText';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { Text } from '@/ui/Text';
import { FactLine } from '@/ui/text/FactLine';
import { themedStyles } from '@/ui/theme/themedStyles';

export function DesktopAgentOverview({ agent, onEdit }: { agent: Agent; onEdit(): void }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const storedMachine = useMachinesStore(({ machines }) =>
    machines.find(({ id }) => id === agent.machineId),
  );
  const { machine, folder, runtime, model } = agentFacts(agent, storedMachine, t);
  return (
    <View style={styles.overview}>
      <Pressable
        role="button"
        accessibilityLabel={t('agents_edit')}
        onPress={onEdit}
        style={({ hovered, pressed }: PressableStateCallbackType & { hovered?: boolean }) => [
          styles.identity,
          (hovered || pressed) && styles.highlighted,
        ]}
        testID="desktop-agent-edit"
      >
        <AgentAvatar name={agent.displayName} avatar={agent.avatar} size={36} />
        <View style={styles.words}>
          <Text step="desktop.roomTitle" numberOfLines={1}>
            {visibleName(agent.displayName)}
          </Text>
          {agent.description ? (
            <Text step="desktop.metadata" tone="secondary" numberOfLines={2}>
              {agent.description}
            </Text>
          ) : null}
        </View>
        <Text step="desktop.control" tone="brand">
          {t('edit')}
        </Text>
      </Pressable>
      <FactLine
        selectable
        step="desktop.metadata"
        tone="secondary"
        facts={[machine, folder, runtime, model]}
      />
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  overview: { gap: 8 },
  identity: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    marginHorizontal: -8,
    padding: 8,
    borderRadius: desktopControlMetrics.radiusControl,
    outlineColor: colors.brand,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  words: { flex: 1, minWidth: 0, gap: 2 },
}));
