import { useState } from 'react';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { createMachineTools } from '@/machines/tools/machineTools';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { useModel } from '@/ui/useModel';
import { desktopToolCalls } from './desktopToolCalls';

/** The model of a machine's tools. If `answerImport` is set, an import waits for confirmation. */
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
