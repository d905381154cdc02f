import type { Reader } from '@/model/read/fields';
import type { DesktopHostFailure, DesktopPort } from '@/platform/desktopHost/call';

/**
 * A caller's account operations, each with the reader of its answer. An answer that cannot be read
 * fails the call, although the host may have done what it was asked.
 */
export function accountCalls(port: DesktopPort, Failure: DesktopHostFailure, invalid: string) {
  return async <Value>(operation: string, input: object, reader: Reader<Value>): Promise<Value> => {
    const answer = reader(await port.account(operation, { ...input }));
    if (answer === undefined) throw new Failure('INVALID_OUTPUT', invalid);
    return answer;
  };
}

/** For an operation whose answer says nothing. */
export const ignored: Reader<unknown> = () => null;
