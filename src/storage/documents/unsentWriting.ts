import type { UnsentKey } from '@/storage/documents/accountDocument';
import {
  clearAgentDraftAccount,
  clearAllAgentDrafts,
  hasAgentDrafts,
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
  hasChatDrafts,
  hydrateChatDraftStorage,
} from '@/storage/documents/chatDrafts';
import {
  clearAllChatOutboundMessages,
  clearChatOutboundAccount,
  hasWaitingChatMessages,
  hydrateChatOutboundStorage,
} from '@/storage/documents/chatOutbound';
import {
  clearAllFileDrafts,
  clearFileDraftAccount,
  hasFileDrafts,
  hydrateFileDraftStorage,
} from '@/storage/documents/fileDrafts';
import {
  clearAllRoomDrafts,
  clearRoomDraftAccount,
  hasRoomDrafts,
  hydrateRoomDraftStorage,
} from '@/storage/documents/roomDrafts';
import {
  clearAllScheduleDrafts,
  clearScheduleDraftAccount,
  hasScheduleDrafts,
  hydrateScheduleDraftStorage,
} from '@/storage/documents/scheduleDrafts';

interface UnsentKind {
  hydrate(): Promise<void>;
  /** Whether there is something that the user has written, and could miss. */
  hasWords(accountId: string): boolean;
  clearAccount(accountId: string): void;
  clearAll(): Promise<void>;
}

const KINDS: Record<UnsentKey, UnsentKind> = {
  'vantorel:chatDrafts:v2': {
    hydrate: hydrateChatDraftStorage,
    hasWords: hasChatDrafts,
    clearAccount: clearChatDraftAccount,
    clearAll: clearAllChatDrafts,
  },
  'vantorel:chatOutboundMessages:v2': {
    hydrate: hydrateChatOutboundStorage,
    hasWords: hasWaitingChatMessages,
    clearAccount: clearChatOutboundAccount,
    clearAll: clearAllChatOutboundMessages,
  },
  'vantorel:roomDrafts:v1': {
    hydrate: hydrateRoomDraftStorage,
    hasWords: hasRoomDrafts,
    clearAccount: clearRoomDraftAccount,
    clearAll: clearAllRoomDrafts,
  },
  'vantorel:fileDrafts:v1': {
    hydrate: hydrateFileDraftStorage,
    hasWords: hasFileDrafts,
    clearAccount: clearFileDraftAccount,
    clearAll: clearAllFileDrafts,
  },
  'vantorel:agentDrafts:v1': {
    hydrate: hydrateAgentDraftStorage,
    hasWords: hasAgentDrafts,
    clearAccount: clearAgentDraftAccount,
    clearAll: clearAllAgentDrafts,
  },
  'vantorel:scheduleDrafts:v1': {
    hydrate: hydrateScheduleDraftStorage,
    hasWords: hasScheduleDrafts,
    clearAccount: clearScheduleDraftAccount,
    clearAll: clearAllScheduleDrafts,
  },
  'vantorel:answeredQuestions:v1': {
    hydrate: hydrateAnsweredQuestions,
    hasWords: () => false,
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

/** Whether a sign-out would delete drafts or unsent messages. */
export const hasUnsentWords = (accountId: string): boolean =>
  UNSENT_WRITING.some(({ hasWords }) => hasWords(accountId));
