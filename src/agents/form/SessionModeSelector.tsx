import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { OptionRow } from '@/agents/OptionRow';
import type { AgentSessionMode } from '@/model/agent/agent';
import { confirm } from '@/platform/dialogs';
import { FieldLabel } from '@/ui/input/FieldLabel';

interface Props {
  value: AgentSessionMode;
  managerAvailable: boolean;
  /** Set if the caller adds the space above the selector. */
  embedded?: boolean;
  disabled?: boolean;
  onChange: (mode: AgentSessionMode) => void;
}

const MODES = ['standard', 'manager'] as const;

/** Chooses whether an agent does the work itself or delegates it. */
export function SessionModeSelector(props: Props) {
  const { value, managerAvailable, embedded, disabled, onChange } = props;
  const { t } = useTranslation();
  if (!managerAvailable) return null;

  async function requestSessionMode(mode: AgentSessionMode): Promise<void> {
    if (mode === value) return;
    const isConfirmed =
      mode !== 'manager' ||
      (await confirm({
        title: t('session_mode_manager_confirm_title'),
        message: t('session_mode_manager_confirm_message'),
        confirmLabel: t('session_mode_manager_confirm_action'),
        cancelLabel: t('cancel'),
      }));
    if (isConfirmed) onChange(mode);
  }

  return (
    <View style={[styles.selector, !embedded && styles.spaced]}>
      <FieldLabel>{t('session_work_mode')}</FieldLabel>
      <View role="radiogroup" accessibilityLabel={t('session_work_mode')}>
        {MODES.map((mode) => (
          <OptionRow
            key={mode}
            role="radio"
            title={t(`session_mode_${mode}`)}
            hint={t(`session_mode_${mode}_hint`)}
            checked={mode === value}
            onPress={() => requestSessionMode(mode)}
            testID={`session-mode-${mode}`}
            disabled={disabled}
          />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ selector: { gap: 8 }, spaced: { marginTop: 16 } });
