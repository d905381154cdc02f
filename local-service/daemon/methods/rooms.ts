import type { BindRequest, RestartRequest } from '../../state/roomBindings';
import type { Methods } from '../method';

/** Agents of the machine that serve a room. */
export const roomMethods: Methods = {
  'room.agent.bind-managed': (request: BindRequest & { agentIdentityId: string }, { service }) => ({
    binding: service.bindRoomAgent(request),
  }),
  'room.agent.restart-managed': (request: RestartRequest, { service }) => ({
    binding: service.restartRoomAgent(request),
  }),
};
