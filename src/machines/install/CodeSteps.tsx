/*
 * Shows one form for two purposes, entering a pairing code or an invitation, which differ only in
 * their texts. It holds no input of its own: the text comes from `state`, and typing, scanning and
 * submitting are passed to the parent through callbacks. Once a code is claimed, the field is
 * read-only and the submit row disappears.
 */
import { useTranslation } from 'react-i18next';
import type { MachineCodeState } from '@/machines/pairing/machineCodeClaim';
import { SetupRow } from '@/machines/setup/SetupRow';
import { SetupText } from '@/machines/setup/SetupText';
import { Field } from '@/ui/input/Field';
import { Text } from '@/ui/Text';

/**
 * Both modes need the same four keys, because the component reads them without knowing the mode.
 */
const TEXTS = {
  pair: {
    intro: 'setup_pair_instructions',
    scan: 'scan_machine_cta',
    field: 'setup_pair_input',
    submit: 'confirm_add_machine',
  },
  share: {
    intro: 'setup_invite_summary',
    scan: 'setup_scan_invite',
    field: 'setup_invite_input',
    submit: 'setup_preview_invite',
  },
} as const;

interface Props {
  mode: keyof typeof TEXTS;
  /**
   * The error is left out of the type because nothing here displays it; that falls to the parent.
   */
  state: Omit<MachineCodeState, 'error'>;
  /**
   * Blocks submitting only. The field stays editable while the machine list is being read, and
   * locks during a claim.
   */
  busy: boolean;
  onChange: (input: string) => void;
  onSubmit: () => void;
  onScan: () => void;
}

/** How to scan or type a pairing code or an invitation. */
export function CodeSteps({ mode, state, busy, onChange, onSubmit, onScan }: Props) {
  const { t } = useTranslation();
  const texts = TEXTS[mode];

  return (
    <>
      <SetupText>{t(texts.intro)}</SetupText>
      <SetupRow title={t(texts.scan)} icon="scan-outline" onPress={onScan} />
      <Text step="metadata" tone="muted" centred>
        {t('or')}
      </Text>
      <Field
        multiline
        hidesLabel
        label={t(texts.field)}
        placeholder={t(texts.field)}
        value={state.input}
        onChangeText={onChange}
        readOnly={state.claiming || !!state.claimed}
        autoCapitalize="none"
        keyboardType="ascii-capable"
        autoCorrect={false}
        testID="first-machine-pair-code"
      />
      {!state.claimed && (
        <SetupRow
          title={t(texts.submit)}
          disabled={busy || !state.input.trim()}
          onPress={onSubmit}
          testID="first-machine-pair-submit"
        />
      )}
    </>
  );
}
