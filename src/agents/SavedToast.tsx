import { useEffect } from 'react';
import { createEventBus } from '@/model/screen/eventBus';
import { Toast, useToast } from '@/ui/status/Toast';

const saves = createEventBus<{ agentId: string; message: string }>('agentSaves');

export const tellSaved = saves.publish;

/** Stands in an agent's settings and in its detail, since a save may go back there at once. */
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
