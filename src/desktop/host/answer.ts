import { apiErrorStatus, isDenied } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import { wasNotSent } from '@/model/machine/machineAnswer';
import type { DesktopBridgeError, DesktopBridgeResult } from '@/platform/desktopHost/bridge';
import { DesktopHostError } from '@/platform/desktopHost/call';
import { RelayCutOffError } from '@/sync/relay/connection/relayRequests';

const CODES: Record<number, string> = {
  401: 'AUTH_REQUIRED',
  403: 'FORBIDDEN',
  404: 'NOT_FOUND',
  410: 'GONE',
};

/** Whether no answer came, because the service or the machine can't be reached or takes too long. */
const isWithoutAnswer = (error: unknown): boolean =>
  error instanceof RelayCutOffError ||
  (error instanceof Error && /^(Abort|\w*Timeout)Error$/.test(error.name)) ||
  (error instanceof TypeError && /fetch|network|load failed/i.test(error.message));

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
