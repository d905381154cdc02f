import { type DependencyList, useCallback, useEffect, useMemo, useSyncExternalStore } from 'react';
import type { ScreenModel } from '@/model/screen/screenModel';
import { useLatest } from './useLatest';

type StateOf<Model> = Model extends ScreenModel<infer State> ? State : never;

interface Options<State, Selected, Inputs> {
  /** The screen is drawn again only when this changes. */
  select?: (state: State) => Selected;
  /**
   * What may change without a new model: its actions read the newest through `inputs()`. Not for
   * its first state: while a model is made for a new key, they are still those of the old one.
   */
  inputs?: Inputs;
}

/**
 * A model that lives as long as its screen: started with it, stopped with it, and replaced by a new
 * one when a key changes. Gives the state and the model.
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

/** Follows a model that somebody else holds, as a row follows its own record of a list. */
export function useModelState<State, Selected = State>(
  model: ScreenModel<State>,
  select?: (state: State) => Selected,
): Selected {
  const subscribe = useCallback((listener: () => void) => model.subscribe(listener), [model]);
  const read = useMemo(() => {
    // One answer for one state, or a selector that makes a new list would be asked for ever.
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
