import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { PromptToCopy } from '@/desktop/machines/PromptToCopy';
import { useToolHelpPrompt } from '@/machines/tools/useToolHelpPrompt';
import { DesktopField } from '@/ui/desktop/DesktopField';
import { DesktopSection } from '@/ui/desktop/DesktopSection';

interface Props {
  toolName: string;
  onChange(toolName: string): void;
}

/** A sentence that has an AI on the computer connect one more tool. */
export function DesktopAgentHelpCard({ toolName, onChange }: Props) {
  const { t } = useTranslation();
  return (
    <DesktopSection>
      <View style={styles.body}>
        <PromptToCopy
          title={t('machine_agents_more_title')}
          hint={t('machine_agents_missing_hint')}
          copyLabel={t('machine_agents_copy_help')}
          prompt={useToolHelpPrompt(toolName)}
        >
          <DesktopField
            label={t('machine_agents_tool_label')}
            placeholder={t('machine_agents_tool_placeholder')}
            value={toolName}
            onChangeText={onChange}
            maxLength={120}
            autoCapitalize="words"
            testID="desktop-tool-name"
          />
        </PromptToCopy>
      </View>
    </DesktopSection>
  );
}

const styles = StyleSheet.create({ body: { padding: 12 } });
