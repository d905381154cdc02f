import { apiErrorStatus, isDenied } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import { isWithoutAnswer } from '@/model/failure/noAnswer';
import { wasNotSent } from '@/model/machine/machineAnswer';
import type { DesktopBridgeError, DesktopBridgeResult } from '@/platform/desktopHost/bridge';
import { DesktopHostError } from '@/platform/desktopHost/call';

const CODES: Record<number, string> = {
  401: 'AUTH_REQUIRED',
  403: 'FORBIDDEN',
  404: 'NOT_FOUND',
  410: 'GONE',
};

function failureCode(error: unknown): Pick<DesktopBridgeError, 'code' | 'retryable'> {
  const status = apiErrorStatus(error);
  if (status) return { code: CODES[status] ?? `HTTP_${status}`, retryable: !isDenied(error) };
  if (wasNotSent(error)) return { code: 'MACHINE_OFFLINE', retryable: true };
  if (isWithoutAnswer(error)) return { code: 'NETWORK_UNAVAILABLE', retryable: true };
  return { code: 'OPERATION_FAILED', retryable: false };
}

/** Keeps the error's message, because screens use it to tell a refused request from a lost answer. */
function describe(error: unknown): DesktopBridgeError {
  if (error instanceof DesktopHostError) {
    const { code, message, retryable, action } = error;
    return { code, message, retryable, action };
  }
  return { ...failureCode(error), message: errorMessage(error) };
}

/** Turns a thrown error into an answer with `ok: false`, because calls of the bridge never throw. */
export async function answer<Value>(
  work: () => Value | Promise<Value>,
): Promise<DesktopBridgeResult<Value>> {
  try {
    return { ok: true, value: await work() };
  } catch (error) {
    return { ok: false, error: describe(error) };
  }
}
