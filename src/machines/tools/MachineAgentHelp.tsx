import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { PromptToCopy } from '@/machines/setup/PromptToCopy';
import { setupAddresses } from '@/machines/setup/setupAddresses';
import { Field } from '@/ui/Field';
import { Section } from '@/ui/list/Section';

/** A sentence that has an AI on the computer connect one more tool. */
export function MachineAgentHelp() {
  const { t } = useTranslation();
  const [typed, setTyped] = useState('');
  const agent = typed.trim().replace(/\s+/g, ' ');
  const { VANTOREL_SKILL_URL: skillUrl, VANTOREL_AGENT_INSTALL_DOC_URL: installUrl } =
    setupAddresses;

  return (
    <Section>
      <PromptToCopy
        title={t('machine_agents_more_title')}
        hint={t('machine_agents_missing_hint')}
        copyLabel={t('machine_agents_copy_help')}
        prompt={agent && t('machine_agents_help_prompt', { agent, skillUrl, installUrl })}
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
