import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../../local-service/server';

export const ROOM = 'room';
export const OTHER_PHONE = '+8613900000009';

/** The signed-in account has the agents "a", "b" and "c", and a room with one more person. */
export async function roomWorld({ isOwner = true, inRoom = [] as string[] } = {}) {
  const world = await startWorld({ manualClock: true });
  const { control, phone } = world;
  const { userId, machineId } = HOME;
  const other = control.addAccount(OTHER_PHONE, { name: 'Maya' }).id;
  control.addRoom(isOwner ? userId : other, { id: ROOM, name: 'Launch' });
  control.addRoomMember(ROOM, isOwner ? other : userId);
  for (const id of ['a', 'b', 'c']) {
    const seed = { displayName: id, machineId, runtimeAdapter: 'claude', workDir: '~' };
    control.addAgent(userId, seed, id);
  }
  for (const id of inRoom) control.addAgentToRoom(userId, id, ROOM, 'auto_follow');
  await phone.signIn();
  await phone.pass(1000);
  control.clearRequests();

  const models = phone.app.roomAgents;
  return {
    ...world,
    models,
    ports: models.accountRoomAgentPorts(userId),
    bindingOf: (agentId: string) =>
      control.roomMembers(ROOM).find(({ agentIdentityId }) => agentIdentityId === agentId)?.binding,
    sessionsOf: (agentId: string) =>
      control
        .sessions(userId)
        .filter(({ agentIdentityId, deletedAt }) => agentIdentityId === agentId && !deletedAt)
        .map(({ id }) => id),
    sent: (name: string) => control.requests(name).map(({ body }) => body),

    /** The service's lists of agents and members become old: each stays as it is when it is next loaded. */
    keepListsOld(): void {
      const lists = new Map<string, string>();
      phone.rewrite = ({ name }, text) => {
        if (name !== 'GET /agents' && name !== `GET /rooms/${ROOM}/members`) return text;
        if (!lists.has(name)) lists.set(name, text);
        return lists.get(name) ?? text;
      };
    },

    /** Runs `act`, and lets another account sign in before the answer to `call` arrives. */
    async switchAccountDuring(call: string, act: () => Promise<unknown>): Promise<void> {
      const release = phone.hold('answer', call);
      const acting = act();
      await phone.idle();
      await phone.signOut();
      await phone.signIn(OTHER_PHONE);
      await phone.idle();
      control.clearRequests();
      release();
      await acting;
      await phone.idle();
    },
  };
}
