import { useTranslation } from 'react-i18next';
import { PromptToCopy } from '@/machines/setup/PromptToCopy';
import { setupAddresses } from '@/machines/setup/setupAddresses';
import { Field } from '@/ui/input/Field';
import { Section } from '@/ui/list/Section';

interface Props {
  toolName: string;
  onChange(toolName: string): void;
}

/** A prompt that the person can give to an AI on the computer, which then connects one more tool. */
export function MachineAgentHelp({ toolName, onChange }: Props) {
  const { t } = useTranslation();
  const agent = toolName.trim().replace(/\s+/g, ' ');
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
          value={toolName}
          onChangeText={onChange}
          maxLength={120}
          autoCapitalize="words"
          returnKeyType="done"
        />
      </PromptToCopy>
    </Section>
  );
}
