import type { ScreenModel } from './screenModel';

/** A model that may still have something to finish when its screen closes. */
interface LastingModel extends ScreenModel<unknown> {
  start(): void;
  stop(): void;
  /**
   * Called when the screen closes. Settles when everything that the person had started is finished;
   * undefined if there is nothing to finish.
   */
  leave(): Promise<unknown> | undefined;
}

interface Lasting<Model, Inputs> {
  model: Model;
  /** From the screen that has started the model last. */
  inputs: () => Inputs;
  /** The work that the model finishes without a screen. */
  rest?: Promise<unknown>;
}

/**
 * Opens models that finish their work after their screen has closed. A screen that opens the same key
 * before that gets the same model, with its state.
 */
export function lastingModels<Model extends LastingModel, Inputs>() {
  const left = new Map<string, Lasting<Model, Inputs>>();

  function make(create: (inputs: () => Inputs) => Model, inputs: () => Inputs) {
    const lasting: Lasting<Model, Inputs> = { model: create(() => lasting.inputs()), inputs };
    return lasting;
  }

  return (key: string, create: (inputs: () => Inputs) => Model, inputs: () => Inputs): Model => {
    const lasting = left.get(key) ?? make(create, inputs);
    const { model } = lasting;

    /** The model has a screen again, or has finished. */
    function endRest(): void {
      lasting.rest = undefined;
      if (left.get(key) === lasting) left.delete(key);
    }

    async function finish(rest: Promise<unknown>): Promise<void> {
      lasting.rest = rest;
      left.set(key, lasting);
      await rest;
      // A screen may have opened the model again.
      if (lasting.rest !== rest) return;
      endRest();
      model.stop();
    }

    return {
      ...model,
      start(): void {
        lasting.inputs = inputs;
        if (lasting.rest) endRest();
        else model.start();
      },
      stop(): void {
        const rest = model.leave();
        if (rest) void finish(rest);
        else model.stop();
      },
    };
  };
}
