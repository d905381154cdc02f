import { accountSyncCommands } from '@/desktop/host/operations/accountSync';
import { agentAvatarOperations, agentEditorCommands } from '@/desktop/host/operations/agentEditor';
import { agentCommands, agentOperations } from '@/desktop/host/operations/agents';
import { chatOperations } from '@/desktop/host/operations/chat';
import {
  machineAccountOperations,
  machineAgentCommands,
} from '@/desktop/host/operations/machineAccount';
import { machineCommands } from '@/desktop/host/operations/machines';
import type { Operations } from '@/desktop/host/operations/operation';
import { projectCommands } from '@/desktop/host/operations/projects';
import { roomAgentCommands } from '@/desktop/host/operations/roomAgents';
import { roomConversationOperations, roomQueries } from '@/desktop/host/operations/roomData';
import { roomOperations } from '@/desktop/host/operations/rooms';
import { sessionCommands } from '@/desktop/host/operations/sessions';

/** The operations of `sync.command`. Each gets the command's arguments. */
export const syncCommands: Operations = {
  ...accountSyncCommands,
  ...sessionCommands,
  ...projectCommands,
  ...machineCommands,
  ...roomAgentCommands,
  ...machineAgentCommands,
  ...agentCommands,
  ...agentEditorCommands,
};

/** The operations of `account.execute`. Each gets the request's input. */
export const accountOperations: Operations = {
  ...machineAccountOperations,
  ...chatOperations,
  ...agentOperations,
  ...agentAvatarOperations,
  ...roomConversationOperations,
  ...roomOperations,
};

/** The queries of `data.query`. Each gets the query's arguments. */
export const dataQueries: Operations = {
  ...roomQueries,
};
