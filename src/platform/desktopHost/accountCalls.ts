import type { Reader } from '@/model/read/fields';
import type { DesktopHostFailure, DesktopPort } from '@/platform/desktopHost/call';

/**
 * Returns a function that runs an account operation and reads its answer with `reader`. An invalid answer
 * makes the call fail, although the host may have carried out the operation.
 */
export function accountCalls(
  port: DesktopPort,
  Failure: DesktopHostFailure,
  invalidMessage: string,
) {
  return async <Value>(operation: string, input: object, reader: Reader<Value>): Promise<Value> => {
    const answer = reader(await port.account(operation, { ...input }));
    if (answer === undefined) throw new Failure('INVALID_OUTPUT', invalidMessage);
    return answer;
  };
}

/** The reader for an operation whose answer has no content. */
export const ignored: Reader<unknown> = () => null;
