import { MachineError } from '../../errors';
import type { BindRequest, RestartRequest } from '../../state/roomBindings';
import type { Methods } from '../method';

/** Agents of the machine that serve a room. */
export const roomMethods: Methods = {
  'room.agent.bind-managed': (request: BindRequest & { agentIdentityId: string }, { service }) => ({
    binding: service.bindRoomAgent(request),
  }),
  'room.agent.restart-managed'(request: RestartRequest, daemon) {
    const { agent } = daemon.desk(request.previousKivoSessionId);
    if (agent.busy) throw new MachineError('room_agent_session_running');
    return { binding: daemon.service.restartRoomAgent(request) };
  },
};
