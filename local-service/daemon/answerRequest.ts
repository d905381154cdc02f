import { MachineError } from '../errors';
import { admitViewer } from './admitViewer';
import type { Daemon } from './daemon';
import { agentMethods } from './methods/agents';
import { capabilityMethods } from './methods/capabilities';
import { chatMethods } from './methods/chat';
import { exportMethods } from './methods/exports';
import { fileMethods } from './methods/files';
import { historyMethods } from './methods/history';
import { projectFileMethods } from './methods/projectFiles';
import { roomMethods } from './methods/rooms';
import { toolMethods } from './methods/tools';
import { directTransferMethods, transferMethods } from './methods/transfers';
import { upkeepMethods } from './methods/upkeep';
import type { Caller } from './streams';

const methods = new Map([
  ...Object.entries(agentMethods),
  ...Object.entries(capabilityMethods),
  ...Object.entries(chatMethods),
  ...Object.entries(exportMethods),
  ...Object.entries(fileMethods),
  ...Object.entries(historyMethods),
  ...Object.entries(projectFileMethods),
  ...Object.entries(roomMethods),
  ...Object.entries(toolMethods),
  ...Object.entries(transferMethods),
  ...Object.entries(upkeepMethods),
]);

/**
 * Uploads into a folder that the person has chosen. These requests have the same names as the uploads of
 * attachments, but don't contain the daemon's identity.
 */
const directMethods = new Map(Object.entries(directTransferMethods));

/**
 * Methods whose requests and answers contain the daemon's identity: protocol version, data epoch and
 * installation id. The identity shows both sides when a daemon was installed anew.
 */
const WITH_IDENTITY = /^(chat\.|session\.|fs\.transfer\.)/;

/**
 * Methods that a caller may use for every session that another account shows. All other methods need a session in which
 * the caller may write.
 */
const READING = new Set(['session.history.sync', 'session.tool.detail', 'session.refresh']);

/** Answers a request that has reached the machine. */
export async function answerRequest(
  daemon: Daemon,
  method: string,
  request: Record<string, unknown>,
  caller: Caller,
): Promise<object> {
  const isViewer = daemon.service.machine.isViewer(caller.accountId);
  const params = isViewer ? await admitViewer(daemon, method, request, caller) : request;
  const direct = params.protocolVersion === undefined && directMethods.get(method);
  if (direct) return direct(params as never, daemon, caller);
  const answer = methods.get(method);
  if (!answer) throw new MachineError(`Unknown method: ${method}`);
  if (!WITH_IDENTITY.test(method)) return answer(params as never, daemon, caller);
  const { identity } = daemon;
  if (
    params.protocolVersion !== identity.protocolVersion ||
    params.dataEpoch !== identity.dataEpoch ||
    params.daemonInstallationId !== identity.daemonInstallationId
  ) {
    throw new MachineError('daemon_identity_mismatch');
  }
  if (typeof params.sessionId === 'string') {
    if (READING.has(method)) daemon.requireReadable(params.sessionId, caller);
    else daemon.requireSession(params.sessionId, caller);
  }
  return { ...identity, ...(await answer(params as never, daemon, caller)) };
}
