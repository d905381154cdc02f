import { act, createElement, memo, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { useGoBack } from './frame/useGoBack';
import { useModel } from './useModel';

const router = vi.hoisted(() => ({ canGoBack: () => false, replace: vi.fn() }));
vi.mock('expo-router', () => ({ useRouter: () => router }));

beforeAll(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('window', { HTMLIFrameElement: class {} });
});
afterAll(() => vi.unstubAllGlobals());

const Probe = memo(({ run }: { run: () => unknown }) => {
  run();
  return null;
});

/**
 * Runs a hook in a component that renders nothing. The container is not a real element: it has only the few
 * parts that React needs.
 */
function mount<Props extends object, Result>(
  hook: (props: Props) => Result,
  props: Props,
  { strict = false } = {},
) {
  const listening = { addEventListener() {} };
  const container = { ...listening, nodeType: 1, tagName: 'DIV', ownerDocument: listening };
  const root = createRoot(container as unknown as Element);
  const drawn: Result[] = [];
  const draw = (given: Props) => {
    const probe = createElement(Probe, { run: () => drawn.push(hook(given)) });
    act(() => root.render(strict ? createElement(StrictMode, null, probe) : probe));
  };
  draw(props);
  return { drawn, draw, now: () => drawn.at(-1) as Result, leave: () => act(() => root.unmount()) };
}

function createRoom(id: string, running = new Set<object>()) {
  const store = createStore(() => ({ id, names: ['Lin'], typing: false }));
  return {
    ...readable(store),
    start: () => running.add(store),
    stop: () => void running.delete(store),
    change: (change: Partial<ReturnType<typeof store.getState>>) =>
      act(() => store.setState(change)),
  };
}

test.each([false, true])(
  'a new key replaces the running model, and closing the screen stops the new one (strict: %s)',
  (strict) => {
    const running = new Set<object>();
    const screen = mount(
      ({ id }) => useModel(() => createRoom(id, running), [id]),
      { id: 'a' },
      { strict },
    );
    const [, first] = screen.now();
    screen.draw({ id: 'a' });
    expect(screen.now()[1]).toBe(first);

    screen.drawn.length = 0;
    screen.draw({ id: 'b' });
    first.change({ names: ['late'] });
    expect(new Set(screen.drawn.map(([{ id, names }]) => `${id} ${names}`))).toEqual(
      new Set(['b Lin']),
    );
    expect(running.size).toBe(1);

    screen.leave();
    expect(running.size).toBe(0);
  },
);

test('a screen is rendered again only when the selected value changes', () => {
  const screen = mount(() => useModel(() => createRoom('a'), [], { select: (s) => s.names }), {});
  const [, room] = screen.now();
  room.change({ typing: true });
  room.change({ names: ['Lin', 'Wu'] });
  expect(screen.drawn.map(([names]) => names)).toEqual([['Lin'], ['Lin', 'Wu']]);
});

test('a selector may create a new list, and may depend on the props', () => {
  const screen = mount(
    ({ initial }) =>
      useModel(() => createRoom('a'), [], {
        select: ({ names }) => names.filter((name) => name.startsWith(initial)),
      }),
    { initial: 'L' },
  );
  expect(screen.now()[0]).toEqual(['Lin']);
  screen.draw({ initial: 'W' });
  expect(screen.now()[0]).toEqual([]);
});

test('the actions of a model read the latest inputs', () => {
  const screen = mount(
    (props) =>
      useModel((inputs) => ({ ...createRoom('a'), greet: () => inputs().word }), [], {
        inputs: props,
      }),
    { word: 'hello' },
  );
  const [, room] = screen.now();
  screen.draw({ word: '你好' });
  expect(screen.now()[1]).toBe(room);
  expect(room.greet()).toBe('你好');
});

test('`useGoBack` always returns the same function, which opens the latest fallback', () => {
  const screen = mount(
    ({ id }) => {
      const goBack = useGoBack({ pathname: '/project', params: { id } });
      return useModel(() => ({ ...createRoom('a'), leave: goBack }), [goBack]);
    },
    { id: 'p1' },
  );
  const [, room] = screen.now();
  screen.draw({ id: 'p2' });
  expect(screen.now()[1]).toBe(room);
  room.leave();
  expect(router.replace).toHaveBeenCalledWith({ pathname: '/project', params: { id: 'p2' } });
});
