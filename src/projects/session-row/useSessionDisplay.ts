import { useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { getChatDraftPreview, subscribeChatDrafts } from '@/storage/documents/chatDrafts';
import {
  getLatestSendingChatOutboundPreview,
  subscribeChatOutboundMessages,
} from '@/storage/documents/chatOutbound';
import { buildSessionDisplay, type SessionDisplay } from './sessionDisplay';
import { useSessionAtWork } from './useSessionAtWork';

/** What the row of a session says under its project, which already names machine and folder. */
export function useSessionDisplay(session: Session): SessionDisplay {
  const { t, i18n } = useTranslation();
  const { id } = session;
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const draft = useSyncExternalStore(subscribeChatDrafts, () => getChatDraftPreview(accountId, id));
  const sendingPreview = useSyncExternalStore(subscribeChatOutboundMessages, () =>
    getLatestSendingChatOutboundPreview(accountId, id),
  );
  return buildSessionDisplay({
    ...useSessionAtWork(session),
    session,
    hideMachineName: true,
    language: i18n.language,
    preview: useSessionsStore((state) => state.previews[id]),
    previewAt: useSessionsStore((state) => state.previewTimestamps[id]),
    // The composer is emptied a moment after its text has left.
    draft: draft.trim() === sendingPreview ? '' : draft,
    sendingPreview,
    workingLabel: `${t('working')}…`,
    toolRunningLabel: t('tool_running'),
    toolRunningCountLabel: session.activity?.toolCallCount
      ? t('tool_group_tools_running', { count: session.activity.toolCallCount })
      : undefined,
    approvalLabel: t('approval_pending_title'),
    imageLabel: t('session_preview_image'),
    imagesLabel: (count) => t('session_preview_images', { count }),
    fileLabel: t('session_preview_file'),
    filesLabel: (count) => t('session_preview_files', { count }),
  });
}
