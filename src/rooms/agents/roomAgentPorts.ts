import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { agentAccountClient } from '@/sync/account/clients/agentAccountClient';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';

/** What the models of an account's agents in a room reach outside themselves. */
export interface RoomAgentPorts {
  accountId: string;
  /** Whether that account is still the one signed in. */
  isSignedIn(): boolean;
  rooms: Pick<
    typeof roomAccountClient,
    'getRoom' | 'listMembers' | 'getSessionBinding' | 'updateAgentMode' | 'removeMember'
  >;
  agents: Pick<typeof agentAccountClient, 'listAgents' | 'getAgent' | 'createRoomSession'>;
  sessions: Pick<typeof sessionAccountClient, 'getSession'>;
  runtime: Pick<
    typeof accountRuntime,
    | 'persistSession'
    | 'deleteSession'
    | 'requestMachine'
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
