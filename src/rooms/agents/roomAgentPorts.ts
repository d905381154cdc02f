import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { agentAccountClient } from '@/sync/account/clients/agentAccountClient';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';

/** The clients and stores that the models of a user's agents in a room use. */
export interface RoomAgentPorts {
  accountId: string;
  /** Whether `accountId` is still signed in. */
  isSignedIn(): boolean;
  rooms: Pick<
    typeof roomAccountClient,
    | 'getRoom'
    | 'listMembers'
    | 'getSessionBinding'
    | 'isRoomless'
    | 'updateAgentMode'
    | 'removeMember'
  >;
  agents: Pick<typeof agentAccountClient, 'listAgents' | 'getAgent' | 'createRoomSession'>;
  sessions: Pick<typeof sessionAccountClient, 'getSession'>;
  runtime: Pick<
    typeof accountRuntime,
    | 'persistSession'
    | 'deleteSession'
    | 'requestMachine'
    | 'changeMachine'
    | 'followMachine'
    | 'readActivity'
    | 'reconnect'
    | 'getConnectivitySnapshot'
    | 'subscribeConnectivity'
  >;
  local: Pick<typeof db, 'getAgent' | 'upsertAgent' | 'deleteSession'>;
}

export const accountRoomAgentPorts = (accountId: string): RoomAgentPorts => ({
  accountId,
  isSignedIn: () => useAuthStore.getState().user?.id === accountId,
  rooms: roomAccountClient,
  agents: agentAccountClient,
  sessions: sessionAccountClient,
  runtime: accountRuntime,
  local: db,
});
