import { createStore } from 'zustand/vanilla';
import type { AgentPorts } from '@/agents/agentPorts';
import { agentValidationMessageKey } from '@/agents/saveMessages';
import type { PlainMessageKey } from '@/i18n/keys';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { readable } from '@/model/screen/screenModel';

/**
 *   hidden ─▶ validating ─▶ saving ─▶ hidden
 *      ▲        │    ▲        │
 *      │        ▼    │ retry  │
 *      └─back── failed ◀──────┘
 *
 * A draft that needs no test stays "hidden" throughout. If the person goes back during a step, the submission goes on,
 * and only a failure is shown.
 */
export type AgentWorkspaceValidationState =
  { phase: 'hidden' | 'validating' | 'saving' } | { phase: 'failed'; messageKey: PlainMessageKey };

interface Steps {
  isCurrent(): boolean;
  /** Returns the draft to submit. Null ends the submission without a message. */
  prepare(): Promise<AgentWorkspaceDraft | null>;
  needsTest(draft: AgentWorkspaceDraft): boolean;
  validate: AgentPorts['validate'];
  /** The dialog's text for a failed test without a known reason. */
  fallbackKey: PlainMessageKey;
  /** Rejects only if the service has not accepted the draft. */
  store(draft: AgentWorkspaceDraft): Promise<void>;
  /**
   * The dialog's text after `prepare` or `store` has failed. Null if the error is shown in another way, for
   * example because no dialog is open.
   */
  submitFailed(error: unknown, isDialogOpen: boolean): PlainMessageKey | null;
  /** Called if the dialog would show a failure, but the form has closed. */
  tellAfterLeaving(messageKey: PlainMessageKey): void;
}

export type Submission = ReturnType<typeof createSubmission>;

const HIDDEN = { phase: 'hidden' } as const;

/** Tests a draft and then stores the same draft. Only one submission runs at a time. */
export function createSubmission(steps: Steps) {
  const store = createStore<{ busy: boolean; validation: AgentWorkspaceValidationState }>()(() => ({
    busy: false,
    validation: HIDDEN,
  }));
  let running: Promise<void> | undefined;
  let isHidden = false;

  /** Resolves to the error text for the dialog, or null. */
  async function testThenStore(draft: AgentWorkspaceDraft): Promise<PlainMessageKey | null> {
    const needsTest = steps.needsTest(draft);
    store.setState({ validation: needsTest && !isHidden ? { phase: 'validating' } : HIDDEN });
    if (needsTest) {
      try {
        await steps.validate(draft);
      } catch (error) {
        return agentValidationMessageKey(error, steps.fallbackKey);
      }
      if (!steps.isCurrent()) return null;
      if (!isHidden) store.setState({ validation: { phase: 'saving' } });
    }
    await steps.store(draft);
    return null;
  }

  async function run(): Promise<void> {
    isHidden = false;
    const wasDialogOpen = store.getState().validation.phase !== 'hidden';
    store.setState({ busy: true, ...(wasDialogOpen && { validation: { phase: 'validating' } }) });
    let messageKey: PlainMessageKey | null = null;
    try {
      const draft = await steps.prepare();
      if (draft && steps.isCurrent()) messageKey = await testThenStore(draft);
    } catch (error) {
      const isDialogOpen = store.getState().validation.phase !== 'hidden';
      if (steps.isCurrent()) messageKey = steps.submitFailed(error, isDialogOpen);
    } finally {
      running = undefined;
      store.setState({
        busy: false,
        validation: messageKey && steps.isCurrent() ? { phase: 'failed', messageKey } : HIDDEN,
      });
    }
  }

  return {
    ...readable(store),

    /** Also tries again after a failure. The draft is then prepared anew, because the stored agent may have changed. */
    submit(): Promise<void> {
      running ??= run();
      return running;
    },

    isRunning: () => !!running,

    /** Call this when the form closes. Returns the running submission, which goes on. */
    leave: (): Promise<void> | undefined =>
      running?.then(() => {
        const { validation } = store.getState();
        if (validation.phase === 'failed') steps.tellAfterLeaving(validation.messageKey);
      }),

    back(): void {
      isHidden = true;
      store.setState({ validation: HIDDEN });
    },
  };
}
