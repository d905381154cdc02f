import type { ChatFacts } from '@/chat/session/chatSession';
import { projectSessionList } from '@/chat/session/sessionProjection';
import type { Attachment } from '@/model/message/attachment';
import type { PersonalSyncIdentity } from '@/model/session/sessionSync';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { resolveReasoningEffort } from '@/projects/launch/reasoningEffort';
import type { MessageChoice } from '@/storage/documents/chatOutbound';
import { getReasoningEffortPreference } from '@/storage/documents/reasoningEfforts';
import { parseList, parseUploadedAttachment } from '@/storage/documents/storedAttachment';
import type { OutgoingMessage } from '@/sync/outbound/outgoingMessage';

/** The attachments for the machine: without previews, and only those with a size and a digest. */
export const toPersonalAttachmentReferences = (attachments: readonly Attachment[] = []) =>
  parseList(attachments, parseUploadedAttachment);

export const areAllUploaded = (attachments: readonly Attachment[] = []): boolean =>
  toPersonalAttachmentReferences(attachments).length === attachments.length;

/** The model and the effort that the chat shows. */
export function shownChoice({ agentType, modelId, currentModel }: ChatFacts): MessageChoice {
  const preferredEffort = currentModel && getReasoningEffortPreference(agentType, currentModel.id);
  const reasoningEffort = resolveReasoningEffort(agentType, currentModel, preferredEffort);
  return { modelId, reasoningEffort };
}

/** The params of "chat.enqueue". Undefined members are left out of the request. */
export function buildChatSendParams(
  identity: PersonalSyncIdentity & { sessionId: string },
  { id, content, attachments, choice }: OutgoingMessage,
  facts: ChatFacts,
) {
  const { session, agentType, sessionMode, workDir } = facts;
  const { modelId, reasoningEffort } = choice ?? shownChoice(facts);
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
    reasoningEffort,
    clientMessageId: id,
    queueMessageId: id,
    sessionListProjection: projectSessionList(useSessionsStore.getState().sessions, facts),
    attachments: toPersonalAttachmentReferences(attachments),
    externalChannel: null,
  };
}
