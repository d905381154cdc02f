/*
 * Draws the head of an agent's page, with avatar, name, optional description and a line of facts.
 * The agent's machine is looked up in the machines store and passed with the agent to
 * `summarizeAgent`, so the line follows changes to that machine. The same identity block becomes a
 * button if `onEdit` is given and a plain view otherwise.
 */
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { AgentAvatar } from '@/agents/AgentAvatar';
import type { Agent } from '@/model/agent/agent';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { visibleName } from '@/model/text/visibleText';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { FactLine } from '@/ui/text/FactLine';
import { themedStyles } from '@/ui/theme/themedStyles';
import { summarizeAgent } from './summarizeAgent';

interface Props {
  agent: Agent;
  /**
   * Without it, the identity can't be pressed and has no chevron.
   */
  onEdit?: () => void;
  /** True inside a panel that has its own margins. */
  compact?: boolean;
}

/** An agent's name and description, and a line about its runtime, model, machine and folder. */
export function AgentOverview({ agent, onEdit, compact = false }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  // Undefined while the store doesn't hold the machine. The facts then rest on what the agent
  // itself carries, such as `machineName`.
  const machine = useMachinesStore(({ machines }) =>
    machines.find(({ id }) => id === agent.machineId),
  );
  const identity = (
    <>
      <AgentAvatar name={agent.displayName} avatar={agent.avatar} size={48} />
      <View style={styles.words}>
        <Text step="listTitle" numberOfLines={2} style={compact && styles.bold}>
          {visibleName(agent.displayName)}
        </Text>
        {agent.description ? (
          <Text step="secondary" tone="secondary" numberOfLines={1}>
            {agent.description}
          </Text>
        ) : null}
      </View>
    </>
  );
  // Only the identity is inside the button. The facts stay below it and don't react to a press.
  return (
    <View style={[styles.overview, !compact && styles.setOff]} testID="agent-overview">
      {onEdit ? (
        <Pressable
          role="button"
          accessibilityLabel={t('agents_edit')}
          onPress={onEdit}
          style={({ pressed }) => [styles.identity, pressed && styles.pressed]}
          testID="agent-edit"
        >
          {identity}
          <Icon name="chevron-forward" size={18} tone="tertiary" />
        </Pressable>
      ) : (
        <View style={styles.identity}>{identity}</View>
      )}
      <FactLine step="metadata" tone="secondary" facts={summarizeAgent(agent, machine, t)} />
    </View>
  );
}

/**
 * `setOff` follows `overview` in the style list, so its top padding of 16 replaces the 4, while
 * the bottom padding of 16 remains.
 */
const useStyles = themedStyles((colors) => ({
  overview: { gap: 12, paddingTop: 4, paddingBottom: 16 },
  setOff: {
    paddingTop: 16,
    paddingHorizontal: 16,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
  },
  identity: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  pressed: { opacity: 0.6 },
  words: { flex: 1, gap: 2 },
  bold: { fontWeight: '700' },
}));
