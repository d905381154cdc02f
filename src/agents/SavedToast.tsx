import { useEffect } from 'react';
import { createEventBus } from '@/model/screen/eventBus';
import { Toast, useToast } from '@/ui/status/Toast';

const saves = createEventBus<{ agentId: string; message: string }>('agentSaves');

export const tellSaved = saves.publish;

/**
 * Says that an agent was saved. It is mounted both in the agent's settings and on its page, because
 * the settings may close right after the save.
 */
export function SavedToast({ agentId }: { agentId: string }) {
  const { toast, showToast, hideToast } = useToast();
  useEffect(
    () =>
      saves.subscribe((saved) => {
        if (saved.agentId === agentId) showToast(saved.message, 'success');
      }),
    [agentId, showToast],
  );
  return toast && <Toast visible {...toast} onHide={hideToast} />;
}
