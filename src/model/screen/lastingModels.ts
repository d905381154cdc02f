import type { ScreenModel } from './screenModel';

/** A model that may still have work to finish when its screen closes. */
interface LastingModel extends ScreenModel<unknown> {
  start(): void;
  stop(): void;
  /**
   * Called when the screen closes. Returns a promise that settles when everything that the person has
   * started is finished. Returns undefined if there is nothing to finish.
   */
  leave(): Promise<unknown> | undefined;
}

interface Lasting<Model, Inputs> {
  model: Model;
  /** Returns the props of the screen that was the last to start the model. */
  inputs: () => Inputs;
  /** The work that the model is finishing after its screen has closed. */
  remainingWork?: Promise<unknown>;
}

/**
 * For models that finish their work after their screen has closed. Returns a function that opens the model
 * for a key. A screen that opens the same key before the work is finished gets the same model, in its
 * present state.
 */
export function lastingModels<Model extends LastingModel, Inputs>() {
  /** `isShown` returns false while the model finishes its work without a screen. Failures must then be told in a dialog. */
  type Create = (inputs: () => Inputs, isShown: () => boolean) => Model;
  const unfinished = new Map<string, Lasting<Model, Inputs>>();

  function make(create: Create, inputs: () => Inputs) {
    const model = create(
      () => lasting.inputs(),
      () => !lasting.remainingWork,
    );
    const lasting: Lasting<Model, Inputs> = { model, inputs };
    return lasting;
  }

  return (key: string, create: Create, inputs: () => Inputs): Model => {
    const lasting = unfinished.get(key) ?? make(create, inputs);
    const { model } = lasting;

    /** Called when the model has a screen again, or has finished its work. */
    function forget(): void {
      lasting.remainingWork = undefined;
      if (unfinished.get(key) === lasting) unfinished.delete(key);
    }

    async function finish(work: Promise<unknown>): Promise<void> {
      lasting.remainingWork = work;
      unfinished.set(key, lasting);
      await work;
      // If a screen has opened the model again, the model must not be stopped.
      if (lasting.remainingWork !== work) return;
      forget();
      model.stop();
    }

    return {
      ...model,
      start(): void {
        lasting.inputs = inputs;
        // A model with remaining work was never stopped, so it is not started again.
        if (lasting.remainingWork) forget();
        else model.start();
      },
      stop(): void {
        const work = model.leave();
        if (work) void finish(work);
        else model.stop();
      },
    };
  };
}
