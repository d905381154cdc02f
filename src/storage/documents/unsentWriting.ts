import type { UnsentKey } from '@/storage/documents/accountDocument';
import {
  clearAgentDraftAccount,
  clearAllAgentDrafts,
  hydrateAgentDraftStorage,
} from '@/storage/documents/agentDrafts';
import {
  clearAllAnsweredQuestions,
  clearAnsweredQuestionsAccount,
  hydrateAnsweredQuestions,
} from '@/storage/documents/answeredQuestions';
import {
  clearAllChatDrafts,
  clearChatDraftAccount,
  hydrateChatDraftStorage,
} from '@/storage/documents/chatDrafts';
import {
  clearAllChatOutboundMessages,
  clearChatOutboundAccount,
  hydrateChatOutboundStorage,
} from '@/storage/documents/chatOutbound';
import {
  clearAllFileDrafts,
  clearFileDraftAccount,
  hydrateFileDraftStorage,
} from '@/storage/documents/fileDrafts';
import {
  clearAllRoomDrafts,
  clearRoomDraftAccount,
  hydrateRoomDraftStorage,
} from '@/storage/documents/roomDrafts';
import {
  clearAllScheduleDrafts,
  clearScheduleDraftAccount,
  hydrateScheduleDraftStorage,
} from '@/storage/documents/scheduleDrafts';

interface UnsentKind {
  hydrate(): Promise<void>;
  clearAccount(accountId: string): void;
  clearAll(): Promise<void>;
}

const KINDS: Record<UnsentKey, UnsentKind> = {
  'vantorel:chatDrafts:v2': {
    hydrate: hydrateChatDraftStorage,
    clearAccount: clearChatDraftAccount,
    clearAll: clearAllChatDrafts,
  },
  'vantorel:chatOutboundMessages:v2': {
    hydrate: hydrateChatOutboundStorage,
    clearAccount: clearChatOutboundAccount,
    clearAll: clearAllChatOutboundMessages,
  },
  'vantorel:roomDrafts:v1': {
    hydrate: hydrateRoomDraftStorage,
    clearAccount: clearRoomDraftAccount,
    clearAll: clearAllRoomDrafts,
  },
  'vantorel:fileDrafts:v1': {
    hydrate: hydrateFileDraftStorage,
    clearAccount: clearFileDraftAccount,
    clearAll: clearAllFileDrafts,
  },
  'vantorel:agentDrafts:v1': {
    hydrate: hydrateAgentDraftStorage,
    clearAccount: clearAgentDraftAccount,
    clearAll: clearAllAgentDrafts,
  },
  'vantorel:scheduleDrafts:v1': {
    hydrate: hydrateScheduleDraftStorage,
    clearAccount: clearScheduleDraftAccount,
    clearAll: clearAllScheduleDrafts,
  },
  'vantorel:answeredQuestions:v1': {
    hydrate: hydrateAnsweredQuestions,
    clearAccount: clearAnsweredQuestionsAccount,
    clearAll: clearAllAnsweredQuestions,
  },
};

/**
 * Drafts, unsent messages and the ids of answered questions, which exist only on this device. They are loaded
 * before the first screen is shown, and deleted when their account signs out. They stay if a sign-in expires or
 * another account signs in.
 */
export const UNSENT_WRITING: readonly UnsentKind[] = Object.values(KINDS);
