import { useState } from 'react';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { createMachineTools } from '@/machines/tools/machineTools';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { useModel } from '@/ui/useModel';
import { desktopToolCalls } from './desktopToolCalls';

/** The tools of a machine by the desktop's host. While `answerImport` is there, an import waits for it. */
export function useDesktopMachineTools(machineId: string) {
  const router = useDesktopNavigationRouter();
  const [question, setQuestion] = useState<{ answer(isConfirmed: boolean): void } | null>(null);
  const [state, tools] = useModel(
    (inputs: () => typeof router) =>
      createMachineTools(machineId, {
        ...desktopToolCalls(machineId),
        confirmImport: () =>
          new Promise((resolve) => {
            const answer = (isConfirmed: boolean) => {
              setQuestion(null);
              resolve(isConfirmed);
            };
            setQuestion({ answer });
          }),
        openSession: (id) => inputs().navigate(sessionHref(id)),
      }),
    [machineId],
    { inputs: router },
  );
  return { state, tools, answerImport: question?.answer };
}
