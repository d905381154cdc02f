/*
 * Draws the work modes as a group of radio rows. It holds no selection itself: the caller passes
 * the current and the pending mode and learns of a press through `onChoose`.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { RoomActivationMode } from '@/model/room/room';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ROOM_ACTIVATION_MODES, workModeIcon } from './workModes';

interface Props {
  /**
   * If undefined, no row is checked.
   */
  value: RoomActivationMode | undefined;
  /** The mode that is being saved. No other mode can be chosen meanwhile. */
  pending?: RoomActivationMode | null;
  /**
   * Locks all rows, including the pending one.
   */
  disabled?: boolean;
  onChoose(mode: RoomActivationMode): void;
}

/**
 * While a mode is pending, its own row shows as busy and the other rows are disabled. The check
 * mark stays on `value` until the caller changes it.
 */
export function WorkModeList({ value, pending, disabled, onChoose }: Props) {
  const { t } = useTranslation();
  return (
    <View role="radiogroup" aria-label={t('spaces_agent_work_mode')}>
      <Section>
        {ROOM_ACTIVATION_MODES.map((mode) => (
          <Row
            key={mode}
            icon={workModeIcon(mode)}
            title={t(`spaces_agent_mode_${mode}`)}
            checked={mode === value}
            busy={mode === pending}
            disabled={disabled || (!!pending && mode !== pending)}
            onPress={() => onChoose(mode)}
            testID={`work-mode-${mode}`}
          />
        ))}
      </Section>
    </View>
  );
}
