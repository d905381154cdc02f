import { randomUUID } from '@/platform/crypto';
import { getNetworkReport } from '@/platform/network';
import { announce } from '@/platform/screenReader';
import { useAuthStore } from '@/service/sign-in/authStore';
import { personalSessionBodyStore } from '@/storage/bodies/personalSessionBodyStore';
import { db } from '@/storage/database/db';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { agentAccountClient } from '@/sync/account/clients/agentAccountClient';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';
import { ensureLocalSession } from '@/sync/account/ensureLocalSession';
import { applySessionActivity } from '@/sync/applySessionActivity';
import { getCachedAttachmentPreview } from '@/sync/previews/attachmentPreviews';
import { bodyCatchUps } from '@/sync/replica/bodies/bodyCatchUps';
import { syncVisiblePersonalSessionBody } from '@/sync/replica/bodies/startPersonalBodyReplicaSync';
import type { ChatPorts } from './chat';
import { endingSchedules } from './ending/endingSchedules';
import { phoneReading } from './transcript/chatScroll';

/**
 * The ports to the relay, the service and the local database. Each surface adds the ports that differ:
 * texts, dialogs, uploads and dictation.
 */
export const accountChatPorts: Omit<
  ChatPorts,
  't' | 'dialogs' | 'askConsent' | 'uploads' | 'dictation'
> = {
  context: {
    getSession: sessionAccountClient.getSession,
    getAgent: agentAccountClient.getAgent,
    getSessionBinding: roomAccountClient.getSessionBinding,
    persistSession: accountRuntime.persistSession,
    async readStoredSession(sessionId) {
      if (await db.getSessionDeletion(sessionId)) return null;
      const session = await db.getSessionSyncTarget(sessionId);
      return session?.deletedAt ? null : session;
    },
  },
  runtime: { ...accountRuntime, deleteSession: endingSchedules(accountRuntime.deleteSession) },
  signedInId: () => useAuthStore.getState().user?.id,
  bodies: personalSessionBodyStore,
  catchUps: bodyCatchUps,
  readLocalHistory: (accountId, sessionId, turnLimit, beforeSequence) =>
    personalSessionBodyStore.getMessagesByUserTurns(accountId, sessionId, {
      turnLimit,
      beforeSequence,
    }),
  turnsIn: (messages) => messages.filter(({ role }) => role === 'user').length,
  reading: phoneReading,
  syncVisibleBody: syncVisiblePersonalSessionBody,
  ensureLocalSession,
  applySessionActivity,
  newMessageId: () => `user-${randomUUID()}`,
  getCachedPreview: getCachedAttachmentPreview,
  announce,
  isDeviceOffline: () =>
    getNetworkReport().then(
      ({ isConnected }) => isConnected === false,
      () => false,
    ),
};
