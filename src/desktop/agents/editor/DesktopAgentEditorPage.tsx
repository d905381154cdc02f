import { useIsFocused, useRouter } from 'expo-router';
import { useReducer, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { describeAgentDeletion } from '@/agents/describeAgentDeletion';
import { openNewAgent, parentOfAgentForm } from '@/agents/editor/editorRoutes';
import { hasUnsavedChanges } from '@/agents/form/unsavedChanges';
import { useCanSubmit } from '@/agents/form/useCanSubmit';
import { useDesktopControlState } from '@/desktop/machines/thisComputer/useDesktopControlState';
import { isClientMissing } from '@/desktop/projects/machineReadiness';
import type { ProfileAvatar } from '@/model/account/authUser';
import type { Agent } from '@/model/agent/agent';
import { DesktopConfirmation } from '@/ui/desktop/DesktopConfirmation';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopPage } from '@/ui/desktop/DesktopPage';
import { desktopNarrowColumn } from '@/ui/desktop/workspaceMetrics';
import { useGoBack } from '@/ui/frame/useGoBack';
import { useKeyboardShortcut } from '@/ui/input/useKeyboardShortcut';
import { Text } from '@/ui/Text';
import { useBriefLock } from '@/ui/useBriefLock';
import { useModelState } from '@/ui/useModel';
import { DesktopAgentAvatarEditor } from './DesktopAgentAvatarEditor';
import { DesktopAgentWorkspaceForm } from './DesktopAgentWorkspaceForm';
import { type DeletionFailure, type DesktopAgentEditorState, isClosed } from './desktopAgentEditor';
import { useDesktopAgentEditor } from './useDesktopAgentEditor';
import { useUnsavedGuard } from './useUnsavedGuard';

interface Props {
  /** Null for a new agent. */
  agent: Agent | null;
  /** The agent's own picture, as the host has stored it. */
  avatar?: ProfileAvatar | null;
  /** Whether the agent was deleted. */
  isGone?: boolean;
  /** The room to which a new agent will be added. */
  forRoomId?: string;
  /** Whether the previous page opens after a change is saved. */
  leavesAfterSave?: boolean;
  onSaved?(): void;
}

/**
 * The form of a new or a stored agent. A desktop page stays mounted after it was left, but its form does not. So a form
 * that is not in front asks nothing, and another page for the same agent can show its running save.
 */
export function DesktopAgentEditorPage(props: Props) {
  // "New agent" in the sidebar leads from the form of a new agent to the same page, which then needs a new form. The old one
  // may have created its agent already, and would change this agent instead of creating another one.
  const [form, startAnew] = useReducer((count: number) => count + 1, 0);
  return useIsFocused() && <Editor key={form} {...props} startAnew={startAnew} />;
}

function Editor({ startAnew, ...props }: Props & { startAnew(): void }) {
  const { agent, avatar = null, isGone = false, forRoomId = '', ...after } = props;
  const { t } = useTranslation();
  const router = useRouter();
  const goBack = useGoBack(parentOfAgentForm({ agentId: agent?.id, forRoomId }));

  const [state, editor] = useDesktopAgentEditor(agent, isGone, {
    onSaved(agentId) {
      if (agent) {
        after.onSaved?.();
        if (after.leavesAfterSave) guard.leave(goBack);
      } else {
        guard.leave(() => openNewAgent(agentId, forRoomId));
      }
    },
    onDeleted: () => guard.leave(() => router.dismissTo('/(main)/agents')),
  });
  const { agentId, avatar: picked, busy, lock } = state;
  const form = useModelState(editor.form);
  const isChanged = hasUnsavedChanges({ ...form, avatar: picked });
  const canSubmit = useCanSubmit(editor.form);
  const isLocked = useBriefLock(!!busy);
  // Changes that are being saved are not lost if the person leaves.
  const guard = useUnsavedGuard({
    isLocked,
    isChanged: isChanged && busy !== 'saving',
    // A running creation stays in the form. When it has ended, the page of the new agent opens.
    onLeft: () => !busy && startAnew(),
  });
  const clientMissing = isClientMissing(form.values.machineId, useDesktopControlState());

  const deleteButton = useRef<View>(null);
  const [deletion, setDeletion] = useState<'asked' | DeletionFailure | null>(null);
  const [deletionText, setDeletionText] = useState('');
  async function askAboutDeletion(toDelete: Agent): Promise<void> {
    setDeletionText(await describeAgentDeletion(t, toDelete));
    setDeletion('asked');
  }
  async function remove(): Promise<void> {
    setDeletion('asked');
    setDeletion(await editor.remove());
  }

  const isAsking = !!guard.waiting || !!deletion;
  const back = () => {
    if (!isLocked) goBack();
  };
  const leaveKey = { key: 'Escape', allowEditable: true, ignoreWidgets: true };
  useKeyboardShortcut(leaveKey, !isAsking, back);

  return (
    <DesktopPage
      narrow
      title={t(agent ? 'agents_edit' : 'agents_create')}
      onBack={back}
      actions={
        (!agentId || isChanged || lock === 'unseen') && (
          <DesktopMachineAction
            compact
            primary
            label={t(
              lock === 'unseen' ? 'retry' : agentId ? 'agents_save' : 'agents_create_action',
            )}
            busy={busy === 'saving'}
            disabled={!!busy || isClosed(state) || clientMissing || !canSubmit}
            onPress={() => void editor.submit()}
            testID="desktop-agent-save"
          />
        )
      }
      notice={<Progress state={state} />}
      testID="desktop-agent-editor"
    >
      <DesktopAgentWorkspaceForm
        editor={editor}
        isClientMissing={clientMissing}
        profileAccessory={<DesktopAgentAvatarEditor editor={editor} stored={avatar} />}
      />
      {agent && (
        <View style={styles.deletion}>
          <DesktopMachineAction
            compact
            destructive
            icon="trash-outline"
            label={t('agents_delete')}
            disabled={!!busy}
            actionRef={deleteButton}
            onPress={() => void askAboutDeletion(agent)}
            testID="desktop-agent-delete"
          />
        </View>
      )}
      {agent && deletion && (
        <DesktopConfirmation
          destructive
          title={t('agents_delete_title', { name: agent.displayName })}
          body={deletionText}
          confirmLabel={t('agents_delete')}
          cancelLabel={t('cancel')}
          busy={busy === 'deleting'}
          error={deletion && deletion !== 'asked' ? t(deletion) : null}
          returnFocusRef={deleteButton}
          onCancel={() => setDeletion(null)}
          onConfirm={() => void remove()}
        />
      )}
      {guard.waiting && (
        <DesktopConfirmation
          destructive
          title={t('agents_unsaved_message')}
          confirmLabel={t('agents_discard_changes')}
          cancelLabel={t('agents_continue_editing')}
          onCancel={guard.stay}
          onConfirm={() => {
            editor.discard();
            guard.stay();
            if (guard.waiting) guard.leave(guard.waiting);
          }}
        />
      )}
    </DesktopPage>
  );
}

/** Shows the progress and the outcome of a save. Always visible, like the save button. */
function Progress({ state: { busy, message } }: { state: DesktopAgentEditorState }) {
  const { t } = useTranslation();
  const shown = busy === 'saving' ? SAVING : message;
  if (!shown) return null;
  return (
    <View style={styles.notice}>
      <Text
        role={shown.isError ? 'alert' : 'status'}
        step="desktop.body"
        tone={shown.isError ? 'error' : 'secondary'}
        testID="desktop-agent-message"
      >
        {t(shown.key)}
      </Text>
    </View>
  );
}

const SAVING = { key: 'agents_checking_and_saving', isError: false } as const;

const styles = StyleSheet.create({
  notice: { ...desktopNarrowColumn, paddingVertical: 12 },
  deletion: { alignItems: 'flex-start', marginTop: 16 },
});
