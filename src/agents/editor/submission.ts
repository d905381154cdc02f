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
  /** The text for a failure of `prepare` or `store`. */
  describeFailure(error: unknown): PlainMessageKey;
  /** Whether the dialog shows a failure. Otherwise `tellFailed` is called. */
  showsFailure(isDialogOpen: boolean): boolean;
  tellFailed(messageKey: PlainMessageKey): void;
}

/** The part of a form's screen that a submission needs. */
export interface SubmittingScreen {
  /** False if the person has left the form during the submission. */
  isShown(): boolean;
  /** Called with a failure that the form doesn't show. */
  tellFailed(failure: PlainMessageKey, agentName: string): void;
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
    let failure: PlainMessageKey | null = null;
    try {
      const draft = await steps.prepare();
      if (draft && steps.isCurrent()) failure = await testThenStore(draft);
    } catch (error) {
      failure = steps.describeFailure(error);
    }
    running = undefined;
    const messageKey = steps.isCurrent() ? failure : null;
    const isShown =
      messageKey && steps.showsFailure(store.getState().validation.phase !== 'hidden');
    store.setState({
      busy: false,
      validation: isShown ? { phase: 'failed', messageKey } : HIDDEN,
    });
    if (messageKey && !isShown) steps.tellFailed(messageKey);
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
    leave: () => running,

    back(): void {
      isHidden = true;
      store.setState({ validation: HIDDEN });
    },
  };
}
