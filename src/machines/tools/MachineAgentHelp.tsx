import { useTranslation } from 'react-i18next';
import { PromptToCopy } from '@/machines/setup/PromptToCopy';
import { useToolHelpPrompt } from '@/machines/tools/useToolHelpPrompt';
import { Field } from '@/ui/input/Field';
import { Section } from '@/ui/list/Section';

interface Props {
  toolName: string;
  onChange(toolName: string): void;
}

/** A sentence that has an AI on the computer connect one more tool. */
export function MachineAgentHelp({ toolName, onChange }: Props) {
  const { t } = useTranslation();

  return (
    <Section>
      <PromptToCopy
        title={t('machine_agents_more_title')}
        hint={t('machine_agents_missing_hint')}
        copyLabel={t('machine_agents_copy_help')}
        prompt={useToolHelpPrompt(toolName)}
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
