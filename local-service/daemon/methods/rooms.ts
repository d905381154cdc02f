import { MachineError } from '../../errors';
import type { BindRequest, RestartRequest } from '../../state/roomBindings';
import type { Methods } from '../method';

/** Adds agents of the machine to rooms, and restarts them there. */
export const roomMethods: Methods = {
  'room.agent.bind-managed': (request: BindRequest & { agentIdentityId: string }, { service }) => ({
    binding: service.bindRoomAgent(request),
  }),
  'room.agent.restart-managed'(request: RestartRequest, daemon) {
    const { agent } = daemon.openSession(request.previousKivoSessionId);
    if (agent.busy) throw new MachineError('room_agent_session_running');
    return { binding: daemon.service.restartRoomAgent(request) };
  },
};
