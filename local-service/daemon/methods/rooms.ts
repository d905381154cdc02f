import type { Daemon, RoomAgentBinding } from '../daemon';
import type { Methods } from '../method';

const bind = (request: RoomAgentBinding, { service }: Daemon) => ({
  binding: service.bindRoomAgent(request),
});

/** Agents of the machine that serve a room. */
export const roomMethods: Methods = {
  'room.agent.bind-managed': bind,
  'room.agent.restart-managed': bind,
};
