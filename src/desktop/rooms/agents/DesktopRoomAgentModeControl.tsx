import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { RoomActivationMode } from '@/model/room/room';
import { ROOM_ACTIVATION_MODES, workModeIcon } from '@/rooms/agents/mode/workModes';
import { shownMode } from '@/rooms/agents/participation/modeChange';
import type { RoomAgentSnapshot } from '@/rooms/agents/participation/roomAgentSnapshot';
import { RoomAgentStatusLabel } from '@/rooms/RoomAgentStatusLabel';
import { roomActivationModeToParticipation } from '@/rooms/roomMemberRules';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { useModelState } from '@/ui/useModel';
import type { DesktopParticipation } from './desktopParticipation';

interface Props {
  data: RoomAgentSnapshot;
  change: DesktopParticipation['mode'];
  disabled: boolean;
}

/** The row that shows an agent's work mode, and the dialog that changes it. */
export function DesktopRoomAgentModeControl({ data, change, disabled }: Props) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const row = useRef<View>(null);
  const state = useModelState(change);
  const mode = shownMode(data, state);
  const label = t('agent_mode_label');
  const choose = (chosen: RoomActivationMode) => {
    setIsOpen(false);
    void change.choose(chosen);
  };
  return (
    <View style={styles.control}>
      <Section>
        <Row
          rowRef={row}
          title={label}
          trailing={
            <RoomAgentStatusLabel participation={roomActivationModeToParticipation(mode)} />
          }
          accessibilityLabel={`${label}, ${t(`spaces_agent_mode_${mode}`)}`}
          busy={!!state.pending}
          disabled={disabled}
          onPress={() => setIsOpen(true)}
          testID="desktop-agent-mode"
        />
      </Section>
      <ErrorLine text={state.failure && t(state.failure)} />
      {isOpen && (
        <DesktopDialog title={label} returnFocusRef={row} onClose={() => setIsOpen(false)}>
          <View role="radiogroup" aria-label={label}>
            <Section>
              {ROOM_ACTIVATION_MODES.map((offered) => (
                <Row
                  key={offered}
                  icon={workModeIcon(offered)}
                  title={t(`spaces_agent_mode_${offered}`)}
                  checked={offered === mode}
                  disabled={disabled}
                  onPress={() => choose(offered)}
                  testID={`work-mode-${offered}`}
                />
              ))}
            </Section>
          </View>
        </DesktopDialog>
      )}
    </View>
  );
}

const styles = StyleSheet.create({ control: { gap: 8 } });
