/*
 * Draws the row with the agent's work mode and the sheet in which another one is chosen. The mode
 * is worked out once from the snapshot and the state of the change, and feeds the row, its
 * accessibility label and the list, so the three agree. A choice goes to the change model, whose
 * state comes back as a busy row, a pending entry in the list or an error line.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { WorkModeList } from '@/rooms/agents/mode/WorkModeList';
import { RoomAgentStatusLabel } from '@/rooms/RoomAgentStatusLabel';
import { roomActivationModeToParticipation } from '@/rooms/roomMemberRules';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { FloatingSheet } from '@/ui/modal/FloatingSheet';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { useModelState } from '@/ui/useModel';
import { shownMode } from './modeChange';
import type { Participation } from './participation';
import type { RoomAgentSnapshot } from './roomAgentSnapshot';

interface Props {
  data: RoomAgentSnapshot;
  change: Participation['mode'];
  disabled: boolean;
}

export function RoomAgentModeControl({ data, change, disabled }: Props) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const state = useModelState(change);
  const mode = shownMode(data, state);
  const label = t('agent_mode_label');
  return (
    <View style={styles.control}>
      <Section>
        <Row
          title={label}
          trailing={
            <RoomAgentStatusLabel participation={roomActivationModeToParticipation(mode)} />
          }
          valueWraps
          accessibilityLabel={`${label}, ${t(`spaces_agent_mode_${mode}`)}`}
          busy={!!state.pending}
          disabled={disabled}
          onPress={() => setIsOpen(true)}
          testID="participation-mode"
        />
      </Section>
      <ErrorLine text={state.failure && t(state.failure)} style={styles.failure} />
      <FloatingSheet
        visible={isOpen}
        title={label}
        onClose={() => setIsOpen(false)}
        testID="work-mode-sheet"
      >
        <WorkModeList
          value={mode}
          pending={state.pending}
          disabled={disabled}
          onChoose={(chosen) => {
            // The sheet closes before the outcome is known; the row and the error line outside it
            // show how the change goes on.
            setIsOpen(false);
            // Not awaited, because the outcome is read from the model's state.
            void change.choose(chosen);
          }}
        />
      </FloatingSheet>
    </View>
  );
}

const styles = StyleSheet.create({ control: { gap: 8 }, failure: { paddingHorizontal: 16 } });
