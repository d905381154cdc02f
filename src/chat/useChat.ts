import { useFocusEffect } from 'expo-router';
import { useCallback, useContext } from 'react';
import { askAiDataConsent } from '@/consent/askAiDataConsent';
import { i18n } from '@/i18n/setup';
import { describeFailure } from '@/model/describeFailure';
import { alert } from '@/platform/dialogs';
import { useAuthStore } from '@/service/authStore';
import { useModel } from '@/ui/useModel';
import { deviceDictationPorts } from '@/voice/dictation/deviceDictationPorts';
import { accountChatPorts } from './accountChatPorts';
import { type Chat, type ChatPorts, type ChatView, createChat } from './chat';
import {
  alertDeletionFailed,
  alertDeletionOffline,
  confirmSessionDeletion,
} from './header/deletionAlerts';
import { RoomWorkspaceActivityContext } from './RoomWorkspaceActivityContext';
import type { ChatWorkspace } from './session/chatSessionContext';
import { phoneUploadPorts } from './uploads/phoneUploadPorts';

const { t } = i18n;

const ports: ChatPorts = {
  ...accountChatPorts,
  t,
  uploads: phoneUploadPorts,
  dictation: deviceDictationPorts,
  askConsent: () => askAiDataConsent('personal'),
  dialogs: {
    confirmDeletion: () => confirmSessionDeletion(t),
    deletionOffline: () => alertDeletionOffline(t),
    deletionFailed: (error) => alertDeletionFailed(t, error, describeFailure(error)),
    failed: (title, error) => alert(t(title), describeFailure(error, t('error_unknown'))),
  },
};

const nothing = () => null;

/** The phone's chat of a session. It never draws its holder again: each part follows its own model. */
export function useChat(sessionId: string, workspace: ChatWorkspace, view: ChatView): Chat {
  const { workspaceRoomId, workspaceAgentIdentityId } = workspace;
  const accountId = useAuthStore(({ user }) => user?.id ?? '');
  const [, chat] = useModel(
    (latestView: () => ChatView) => {
      const address = { accountId, sessionId, workspaceRoomId, workspaceAgentIdentityId };
      return createChat(address, ports, latestView);
    },
    [accountId, sessionId, workspaceRoomId, workspaceAgentIdentityId],
    { inputs: view, select: nothing },
  );
  const isActive = useContext(RoomWorkspaceActivityContext);
  useFocusEffect(
    useCallback(() => (isActive ? chat.history.present() : undefined), [chat, isActive]),
  );
  return chat;
}
