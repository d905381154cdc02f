interface Once {
  /** The same for every repetition of what a person has asked for once. */
  operationId: string;
  /** To what it is done: one thing at a time. */
  subject: string;
}

/**
 * Operations that happen once, however often they are asked for: a window that lost the answer gets
 * it again. After a failure one is tried again, unless that failure `isFinal`.
 */
export function operationsOnce(
  busyFailure: string,
  isFinal: (error: unknown) => boolean = () => false,
) {
  const outcomes = new Map<string, Promise<unknown>>();
  const busy = new Set<string>();

  return <Outcome>(
    { operationId, subject }: Once,
    act: () => Promise<Outcome>,
  ): Promise<Outcome> => {
    const known = outcomes.get(operationId);
    if (known) return known as Promise<Outcome>;
    if (busy.has(subject)) throw new Error(busyFailure);
    busy.add(subject);
    const outcome = act().finally(() => busy.delete(subject));
    outcomes.set(operationId, outcome);
    outcome.catch((error) => {
      if (!isFinal(error)) outcomes.delete(operationId);
    });
    return outcome;
  };
}
