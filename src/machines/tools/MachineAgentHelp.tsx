import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { PromptToCopy } from '@/machines/setup/PromptToCopy';
import { useToolHelpPrompt } from '@/machines/tools/useToolHelpPrompt';
import { Field } from '@/ui/input/Field';
import { Section } from '@/ui/list/Section';

/** A sentence that has an AI on the computer connect one more tool. */
export function MachineAgentHelp() {
  const { t } = useTranslation();
  const [typed, setTyped] = useState('');

  return (
    <Section>
      <PromptToCopy
        title={t('machine_agents_more_title')}
        hint={t('machine_agents_missing_hint')}
        copyLabel={t('machine_agents_copy_help')}
        prompt={useToolHelpPrompt(typed)}
        testID="machine-agent-help"
      >
        <Field
          label={t('machine_agents_tool_label')}
          placeholder={t('machine_agents_tool_placeholder')}
          value={typed}
          onChangeText={setTyped}
          maxLength={120}
          autoCapitalize="words"
          returnKeyType="done"
        />
      </PromptToCopy>
    </Section>
  );
}
