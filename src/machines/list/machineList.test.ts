import { beforeEach, expect, test, vi } from 'vitest';
import { forgetListAnswers, noteListAnswer } from '@/model/account/listAnswers';
import type { Machine } from '@/model/machine/machine';
import { readList } from '@/model/read/answers';
import { readMachine } from '@/model/read/readMachine';
import { hasRemovedMachine, useMachinesStore } from '@/model/stores/machinesStore';
import { createMachineList, resolveMachineListSurfaceState } from './machineList';

const listOf = (answer: unknown) => readList(answer, 'machines', readMachine);
const three = listOf({ machines: [{ id: 'a' }, { id: 'b' }, { id: 'c' }] });

beforeEach(() => {
  forgetListAnswers();
  useMachinesStore.setState({ machines: [], loading: true });
});

function listWith(connectivity: 'connected' | 'disconnected' = 'connected') {
  const request = vi.fn(async (): Promise<Machine[]> => three);
  const list = createMachineList({
    request,
    connectivity: () => connectivity,
    isCurrent: () => true,
  });
  function shown() {
    const { machines, ...store } = useMachinesStore.getState();
    const machineCount = machines.length;
    return [
      resolveMachineListSurfaceState({ ...store, ...list.getState(), machineCount }),
      machineCount,
    ];
  }
  return { ...list, request, shown };
}

const refusal = (status: number) => () => Promise.reject({ status });

test.each([
  ['403', 'connected', 'forbidden', 0, false, refusal(403)],
  ['401', 'disconnected', 'forbidden', 0, false, refusal(401)],
  ['500', 'connected', 'error', 3, false, refusal(500)],
  ['no answer', 'disconnected', 'offline', 3, false, () => Promise.reject(new Error('timeout'))],
  ['no list', 'connected', 'empty', 0, true, async () => listOf({})],
  ['a text for a list', 'connected', 'error', 3, false, async () => listOf({ machines: 'all' })],
] as const)(
  'the answer "%s" to a %s device shows "%s" and %i cards until the next refresh; machines count as removed: %s',
  async (_, connectivity, surface, cards, haveLeft, answer) => {
    const list = listWith(connectivity);
    expect(list.shown()).toEqual(['initial-loading', 0]);
    await list.refresh();
    list.request.mockImplementationOnce(answer);
    await list.refresh();
    expect(list.shown()).toEqual([surface, cards]);
    expect(hasRemovedMachine({ userId: 'me', machineId: 'a' }, 'me')).toBe(haveLeft);

    const pull = list.refresh();
    expect(list.getState()).toEqual({ refreshing: true, failure: null });
    await pull;
    expect(list.shown()).toEqual(['ready', 3]);
  },
);

test('no machine counts as removed while the service refuses the list', async () => {
  const list = listWith();
  list.request.mockRejectedValue({ status: 403 });
  await list.refresh();
  useMachinesStore.getState().setMachines([]);
  expect(hasRemovedMachine({ userId: 'me', machineId: 'a' }, 'me')).toBe(false);
});

test('after a refusal, the machines are shown again as soon as the sync engine gets the list', async () => {
  const list = listWith();
  list.request.mockRejectedValue({ status: 403 });
  const leave = list.focus();
  await list.refresh();
  expect(list.shown()).toEqual(['forbidden', 0]);
  useMachinesStore.getState().setMachines(three);
  noteListAnswer('machines', 'answered');
  expect(list.shown()).toEqual(['ready', 3]);
  leave();
});

test.each(['a newer refresh', 'leaving'])(
  'a refusal that arrives after %s changes nothing',
  async (what) => {
    const list = listWith();
    const leave = list.focus();
    await list.refresh();
    let refuse = (_error: unknown) => {};
    list.request.mockReturnValueOnce(
      new Promise((_, reject) => {
        refuse = reject;
      }),
    );
    const late = list.refresh();
    if (what === 'leaving') leave();
    else await list.refresh();
    refuse({ status: 403 });
    await late;
    expect(list.shown()).toEqual(['ready', 3]);
  },
);
