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
 * A draft that needs no test stays "hidden" throughout.
 */
export type AgentWorkspaceValidationState =
  { phase: 'hidden' | 'validating' | 'saving' } | { phase: 'failed'; messageKey: PlainMessageKey };

interface Steps {
  isCurrent(): boolean;
  prepare(): Promise<AgentWorkspaceDraft | null>;
  needsTest(draft: AgentWorkspaceDraft): boolean;
  validate: AgentPorts['validate'];
  /** What the modal says of a failed test that names no reason. */
  fallbackKey: PlainMessageKey;
  /** Fails only when the service has not taken the draft. */
  store(draft: AgentWorkspaceDraft): Promise<void>;
  /** What the modal says to that; null when the person has been told otherwise. */
  storeFailed(error: unknown, wasTested: boolean): PlainMessageKey | null;
}

export type Submission = ReturnType<typeof createSubmission>;

const HIDDEN = { phase: 'hidden' } as const;

/** Test, then store: the very same draft, and one at a time. */
export function createSubmission(steps: Steps) {
  const store = createStore<{ busy: boolean; validation: AgentWorkspaceValidationState }>()(() => ({
    busy: false,
    validation: HIDDEN,
  }));
  let isRunning = false;
  let submitted: AgentWorkspaceDraft | null = null;

  /** Gives the words for what went wrong, if the modal is to say any. */
  async function testThenStore(draft: AgentWorkspaceDraft): Promise<PlainMessageKey | null> {
    const needsTest = steps.needsTest(draft);
    store.setState({ validation: needsTest ? { phase: 'validating' } : HIDDEN });
    if (needsTest) {
      try {
        await steps.validate(draft);
      } catch (error) {
        return agentValidationMessageKey(error, steps.fallbackKey);
      }
      if (!steps.isCurrent()) return null;
      store.setState({ validation: { phase: 'saving' } });
    }
    return steps.store(draft).then(
      () => null,
      (error) => (steps.isCurrent() ? steps.storeFailed(error, needsTest) : null),
    );
  }

  async function run(getDraft: Steps['prepare']): Promise<void> {
    if (isRunning) return;
    isRunning = true;
    store.setState({ busy: true });
    let messageKey: PlainMessageKey | null = null;
    try {
      submitted = await getDraft();
      if (submitted && steps.isCurrent()) messageKey = await testThenStore(submitted);
    } finally {
      isRunning = false;
      store.setState({
        busy: false,
        validation: messageKey && steps.isCurrent() ? { phase: 'failed', messageKey } : HIDDEN,
      });
    }
  }

  return {
    ...readable(store),
    submit: () => run(steps.prepare),
    retry: () => run(async () => submitted),
    back: () => store.setState({ validation: HIDDEN }),
  };
}
