import { payloadOf } from '@/model/machine/machineAnswer';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { getSessionLiveActivity, type Session } from '@/model/session/session';
import {
  SESSION_SYNC_DATA_EPOCH,
  SESSION_SYNC_PROTOCOL_VERSION,
} from '@/model/session/sessionSync';
import type { ChatAbortParams } from '@/sync/outbound/durableSend';

type Request = (
  machineId: string,
  method: 'chat.abort',
  params: Record<string, unknown>,
) => Promise<Pick<RelayResponseFrame, 'ok' | 'error'>>;

/** Stops the run of an agent in a room. Rejects with "room_agent_no_active_task" if nothing runs. */
export async function stopRoomAgentTask(
  session: Session,
  daemonInstallationId: string,
  request: Request,
): Promise<void> {
  if (!getSessionLiveActivity(session)) throw new Error('room_agent_no_active_task');
  const params = {
    protocolVersion: SESSION_SYNC_PROTOCOL_VERSION,
    dataEpoch: SESSION_SYNC_DATA_EPOCH,
    daemonInstallationId,
    sessionId: session.id,
    agentType: session.agentType,
    agentSessionId: session.agentSessionId ?? null,
    workDir: session.workDir,
  } satisfies ChatAbortParams;
  payloadOf(await request(session.machineId, 'chat.abort', params), 'agent_stop_failed');
}
