import type { ChatFacts } from '@/chat/session/chatSession';
import { projectSessionList } from '@/chat/session/sessionProjection';
import type { Attachment } from '@/model/message/attachment';
import type { ChatMessage } from '@/model/message/chatMessage';
import type { PersonalSyncIdentity } from '@/model/session/sessionSync';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { resolveReasoningEffort } from '@/projects/launch/reasoningEffort';
import { getReasoningEffortPreference } from '@/storage/documents/reasoningEfforts';
import { parseList, parseStoredAttachment } from '@/storage/documents/storedAttachment';

/** The attachments for the machine: without previews, and only those with a size and a digest. */
export const toPersonalAttachmentReferences = (attachments: readonly Attachment[] = []) =>
  parseList(attachments, parseStoredAttachment);

export const areAllUploaded = (attachments: readonly Attachment[] = []): boolean =>
  toPersonalAttachmentReferences(attachments).length === attachments.length;

/** The params of "chat.enqueue". Undefined members are left out of the request. */
export function buildChatSendParams(
  identity: PersonalSyncIdentity & { sessionId: string },
  { id, content, attachments }: Pick<ChatMessage, 'id' | 'content' | 'attachments'>,
  { session, agentType, sessionMode, workDir, modelId, currentModel }: ChatFacts,
) {
  const preferredEffort = currentModel && getReasoningEffortPreference(agentType, currentModel.id);
  return {
    ...identity,
    text: content,
    agentType,
    sessionMode,
    workDir,
    agentSessionId: session?.agentSessionId,
    modelId,
    systemPrompt: session?.agentSystemPrompt ?? null,
    managerDefaultWorkerAgentType: session?.managerDefaultWorkerAgentType ?? null,
    managerDefaultWorkerModelId: session?.managerDefaultWorkerModelId ?? null,
    reasoningEffort: resolveReasoningEffort(agentType, currentModel, preferredEffort) || undefined,
    clientMessageId: id,
    queueMessageId: id,
    sessionListProjection: projectSessionList(useSessionsStore.getState().sessions, workDir),
    attachments: toPersonalAttachmentReferences(attachments),
    externalChannel: null,
  };
}
