import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { machineLabel } from '@/machines/sharedBy';
import type { Machine } from '@/model/machine/machine';
import { useMachineById } from '@/model/stores/machinesStore';
import { type ProjectLaunchContext, useSheetsStore } from '@/model/stores/sheetsStore';
import { Button } from '@/ui/input/Button';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { LaunchChoices } from './LaunchChoices';
import { LaunchNotes } from './LaunchNotes';
import { useMachineLaunchState } from './useMachineLaunchState';

/** Starts a session on the machine and in the folder that were passed to `openProjectLaunch`. */
export function ProjectLaunchSheet() {
  const { t } = useTranslation();
  const context = useSheetsStore((state) =>
    state.projectLaunchOpen ? state.projectLaunchContext : null,
  );
  const close = useSheetsStore((state) => state.closeProjectLaunch);
  const machine = useMachineById(context?.machineId);
  return (
    <BottomSheet isOpen={!!machine} onClose={close} title={t('new_conversation')}>
      {machine && context && (
        <ProjectLaunchContent
          key={contextKey(context)}
          machine={machine}
          context={context}
          onClose={close}
        />
      )}
    </BottomSheet>
  );
}

/** The form starts anew when this key changes. */
const contextKey = (context: ProjectLaunchContext) =>
  JSON.stringify([context.workDir, context.preferredAgentType, context.preferredModelId]);

interface ContentProps {
  machine: Machine;
  context: ProjectLaunchContext;
  onClose: () => void;
}

function ProjectLaunchContent({ machine, context, onClose }: ContentProps) {
  const { t } = useTranslation();
  const [state, launch] = useMachineLaunchState({
    machine,
    includeModelSelection: true,
    initialWorkDir: context.workDir || '~',
    initialAgentType: context.preferredAgentType,
    initialModelId: context.preferredModelId,
    onLaunched: onClose,
  });
  const refuse = () => launch.setError(t('machine_offline_error'));

  return (
    <View style={styles.content} testID="project-launch-content">
      <Section>
        <Row
          icon="desktop-outline"
          title={machineLabel(machine, t)}
          detail={state.workDir}
          detailLines={1}
        />
      </Section>
      <LaunchChoices state={state} launch={launch} />
      <View style={styles.actions}>
        <Button tone="plain" label={t('cancel')} onPress={onClose} />
        <Button
          label={`${t('launch')} ${state.getAgentLabel(state.selectedAgent)}`}
          busy={state.launching}
          disabled={state.agentList.length === 0}
          onPress={machine.online ? launch.handleLaunch : refuse}
          style={[styles.launch, (state.launching || !machine.online) && styles.dimmed]}
          testID="project-launch-button"
        />
      </View>
      <LaunchNotes error={state.error} machine={machine} />
    </View>
  );
}

const styles = StyleSheet.create({
  content: { gap: 20, paddingTop: 16 },
  actions: { flexDirection: 'row', gap: 12 },
  launch: { flex: 1 },
  dimmed: { opacity: 0.6 },
});
