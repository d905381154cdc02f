import { type DependencyList, useCallback, useEffect, useMemo, useSyncExternalStore } from 'react';
import type { ScreenModel } from '@/model/screen/screenModel';
import { useLatest } from './useLatest';

type StateOf<Model> = Model extends ScreenModel<infer State> ? State : never;

interface Options<State, Selected, Inputs> {
  /** The screen is rendered again only when the selected value changes. */
  select?: (state: State) => Selected;
  /**
   * Values that may change without a new model. The model's actions read the latest values with `inputs()`.
   * Don't call `inputs()` in `create` itself: when a key has changed, it still returns the values for the old
   * key there.
   */
  inputs?: Inputs;
}

/**
 * Creates a model that starts and stops with its screen, and that is replaced when a key changes. Returns
 * the state and the model.
 */
export function useModel<
  Model extends ScreenModel<unknown>,
  Selected = StateOf<Model>,
  Inputs = undefined,
>(
  create: (inputs: () => Inputs) => Model,
  keys: DependencyList,
  { select, inputs }: Options<StateOf<Model>, Selected, Inputs> = {},
): [Selected, Model] {
  const latestInputs = useLatest(inputs as Inputs);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys are checked at the caller
  const model = useMemo(() => create(latestInputs), keys);
  useEffect(() => {
    model.start?.();
    return () => model.stop?.();
  }, [model]);
  const selected = useModelState(model as ScreenModel<StateOf<Model>>, select);
  return [selected, model];
}

/**
 * The state of a model that was created elsewhere. For example, a row of a list reads only its own record
 * with `select`.
 */
export function useModelState<State, Selected = State>(
  model: ScreenModel<State>,
  select?: (state: State) => Selected,
): Selected {
  const subscribe = useCallback((listener: () => void) => model.subscribe(listener), [model]);
  const read = useMemo(() => {
    // Remembers the result for the current state. Otherwise, with a selector that creates a new list each
    // time, React would render without end.
    let last: { state: State; selected: Selected } | undefined;
    return () => {
      const state = model.getState();
      if (!last || last.state !== state) {
        last = { state, selected: select ? select(state) : (state as unknown as Selected) };
      }
      return last.selected;
    };
  }, [model, select]);
  return useSyncExternalStore(subscribe, read);
}
