import type { UnsentKey } from '@/storage/documents/accountDocument';
import { clearAgentDraftAccount, hydrateAgentDraftStorage } from '@/storage/documents/agentDrafts';
import {
  clearAnsweredQuestionsAccount,
  hydrateAnsweredQuestions,
} from '@/storage/documents/answeredQuestions';
import { clearChatDraftAccount, hydrateChatDraftStorage } from '@/storage/documents/chatDrafts';
import {
  clearChatOutboundAccount,
  hydrateChatOutboundStorage,
} from '@/storage/documents/chatOutbound';
import { clearFileDraftAccount, hydrateFileDraftStorage } from '@/storage/documents/fileDrafts';
import { clearRoomDraftAccount, hydrateRoomDraftStorage } from '@/storage/documents/roomDrafts';

interface UnsentKind {
  hydrate(): Promise<void>;
  clearAccount(accountId: string): void;
}

const KINDS: Record<UnsentKey, UnsentKind> = {
  'vantorel:chatDrafts:v2': {
    hydrate: hydrateChatDraftStorage,
    clearAccount: clearChatDraftAccount,
  },
  'vantorel:chatOutboundMessages:v2': {
    hydrate: hydrateChatOutboundStorage,
    clearAccount: clearChatOutboundAccount,
  },
  'vantorel:roomDrafts:v1': {
    hydrate: hydrateRoomDraftStorage,
    clearAccount: clearRoomDraftAccount,
  },
  'vantorel:fileDrafts:v1': {
    hydrate: hydrateFileDraftStorage,
    clearAccount: clearFileDraftAccount,
  },
  'vantorel:agentDrafts:v1': {
    hydrate: hydrateAgentDraftStorage,
    clearAccount: clearAgentDraftAccount,
  },
  'vantorel:answeredQuestions:v1': {
    hydrate: hydrateAnsweredQuestions,
    clearAccount: clearAnsweredQuestionsAccount,
  },
};

/**
 * Drafts, unsent messages and the ids of answered questions, which exist only on this device. They are loaded
 * before the first screen is shown, and deleted when their account signs out. They stay if a sign-in expires,
 * another account signs in, or the app has a new cache version.
 */
export const UNSENT_WRITING: readonly UnsentKind[] = Object.values(KINDS);
