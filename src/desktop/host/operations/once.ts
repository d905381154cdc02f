interface Once {
  /** A repeated request has the same id as the first. */
  operationId: string;
  /** What the operation changes. Only one operation at a time may change the same thing. */
  subject: string;
}

/**
 * Runs an operation once for each `operationId`, however often it is requested. A window that lost
 * the answer can ask again and gets the same outcome. After a failure, the next request runs the
 * operation again, unless `isFinal` returns true for the error.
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
