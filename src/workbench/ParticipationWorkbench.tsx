/*
 * Lets one hold the participation guard in its busy state by hand and try an action meanwhile. Two
 * buttons set and clear the busy flag, and the third passes its action to the guard's request. The
 * number in its label grows only when the guard has run that action.
 */
import { useState } from 'react';
import {
  AgentParticipationMutationBoundary,
  useParticipationActionGuard,
} from '@/agents/participation/AgentParticipationMutationBoundary';
import { AppPageHeader } from '@/ui/AppPageHeader';
import { Button } from '@/ui/Button';
import { Screen } from '@/ui/Screen';
import { useGoBack } from '@/ui/useGoBack';

/** The guard of an agent's work mode, with a change that lasts as long as one likes. */
export function ParticipationWorkbench() {
  return (
    <AgentParticipationMutationBoundary>
      <Controls />
    </AgentParticipationMutationBoundary>
  );
}

/**
 * A component of its own, so that the guard's hook is called below the boundary and not beside it.
 */
function Controls() {
  const { setBusy, request } = useParticipationActionGuard();
  const [runs, setRuns] = useState(0);
  return (
    <Screen grouped header={<AppPageHeader title="Work mode" onBack={useGoBack()} />}>
      <Button label="Begin applying" onPress={() => setBusy(true)} />
      <Button label="End applying" onPress={() => setBusy(false)} />
      <Button
        label={`Action, run ${runs} times`}
        onPress={() => request(() => setRuns(runs + 1))}
      />
    </Screen>
  );
}
