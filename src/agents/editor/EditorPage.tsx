import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Keyboard, StyleSheet } from 'react-native';
import { AgentWorkspaceForm } from '@/agents/form/AgentWorkspaceForm';
import type { AgentForm } from '@/agents/form/agentForm';
import { useCanSubmit } from '@/agents/form/useCanSubmit';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { HeaderTextButton } from '@/ui/frame/HeaderTextButton';
import { Screen } from '@/ui/frame/Screen';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { useModelState } from '@/ui/useModel';
import { AgentWorkspaceValidationModal } from './AgentWorkspaceValidationModal';
import type { Submission } from './submission';

interface Props {
  action: keyof typeof ACTIONS;
  editor: { form: AgentForm; submission: Submission };
  offersSubmit: boolean;
  /** The reason why the form can't be submitted any more, for example because the agent was deleted. */
  obstacle?: string | null;
  onBack: () => void;
  avatar: ReactNode;
  /** Shown below the form. */
  children?: ReactNode;
}

const ACTIONS = {
  create: { title: 'agents_create', label: 'agents_create_action', scroll: 'agent-create-scroll' },
  save: { title: 'agents_edit', label: 'agents_save', scroll: 'agent-edit-scroll' },
} as const;

/** The page for creating and editing an agent: form, submit button, and the test's dialog. */
export function EditorPage({ action, editor, offersSubmit, obstacle, ...page }: Props) {
  const { t } = useTranslation();
  const { onBack, avatar, children } = page;
  const { form, submission } = editor;
  const { title, label, scroll } = ACTIONS[action];
  const { busy, validation } = useModelState(submission);
  const isReady = useCanSubmit(form) && !obstacle;

  const submitButton = offersSubmit && (
    <HeaderTextButton
      label={t(label)}
      busy={busy}
      disabled={!isReady}
      onPress={() => {
        Keyboard.dismiss();
        void submission.submit();
      }}
      testID={`agent-${action}-header`}
    />
  );

  return (
    <Screen
      grouped
      header={<AppPageHeader title={t(title)} onBack={onBack} trailing={submitButton} />}
      scrollProps={{ testID: scroll }}
      footer={
        obstacle && (
          <ErrorLine centred text={obstacle} style={styles.obstacle} testID="agent-gone" />
        )
      }
    >
      <AgentWorkspaceForm form={form} busy={busy} profileAccessory={avatar} />
      {children}
      <AgentWorkspaceValidationModal
        action={action}
        state={validation}
        onBack={submission.back}
        onRetry={submission.submit}
      />
    </Screen>
  );
}

const styles = StyleSheet.create({
  obstacle: { padding: 16 },
});
