import { useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import { APPROVAL_PREVIEW_TEXT } from '@/model/message/messagePayload';
import { formatSessionPreviewForDisplay } from '@/model/message/messagePreview';
import { getProjectDirName, latestTime } from '@/model/project/projectGroups';
import {
  getSessionLiveActivity,
  type LiveActivityOptions,
  nextSessionActivityExpiry,
  type Session,
  type SessionActivity,
  waitsForPerson,
} from '@/model/session/session';
import { useChatStore } from '@/model/stores/chatStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { formatSessionClockTime } from '@/model/text/clockLabel';
import { joinFacts } from '@/model/text/joinFacts';
import { useAuthStore } from '@/service/sign-in/authStore';
import { getChatDraftPreview, subscribeChatDrafts } from '@/storage/documents/chatDrafts';
import {
  getLatestSendingChatOutboundPreview,
  subscribeChatOutboundMessages,
} from '@/storage/documents/chatOutbound';
import { useRedrawAt } from '@/ui/time/useRedrawAt';
import { useToday } from '@/ui/time/useToday';

/** The texts around a session's title in a list. */
export interface SessionDisplay {
  /** Machine, project and agent, as far as the list doesn't show them elsewhere. */
  metaLabel: string;
  summary: SessionListSummary;
  /** The time of what `summary` shows, or empty. */
  timeStr: string;
}

export interface SessionListSummary {
  text: string;
  isDraft: boolean;
  isSending: boolean;
  /** Whether the agent is working. */
  showPulse: boolean;
  useActiveColor: boolean;
  liveActivity: SessionActivity | null;
}

export interface SessionListSummaryOptions extends LiveActivityOptions {
  /** Whether the open chat shows that the agent is working. */
  isTyping?: boolean;
  draft?: string | null;
  sendingPreview?: string | null;
  /** The preview of the last message; replaces the one in the session's record. */
  preview?: string | null;
  imageLabel?: string;
  imagesLabel?: (count: number) => string;
  fileLabel?: string;
  filesLabel?: (count: number) => string;
  /** The text with the number of tool calls already in it. */
  toolRunningCountLabel?: string;
  toolRunningLabel?: string;
  workingLabel?: string;
  /**
   * Shown while an agent's question waits for the person. Without it, the record's own preview text is
   * shown.
   */
  approvalLabel?: string;
}

export interface SessionDisplayInput extends SessionListSummaryOptions {
  session: Session;
  now: number;
  language: string;
  previewAt?: string;
  fallbackMachineName?: string;
  hideMachineName?: boolean;
  /** True by default. */
  hideProjectName?: boolean;
  hideAgentLabel?: boolean;
}

/** The texts of a row in the list of a project. That list already shows machine and folder. */
export function useSessionDisplay(session: Session): SessionDisplay {
  const { t, i18n } = useTranslation();
  useToday();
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
    // For a moment after "send", the text is still in the draft, and already in the message that is being
    // sent. The row then shows only the message.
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

/**
 * What `getSessionListSummary` needs to know whether the agent is working: the time, because an old report
 * of the machine no longer counts, and the state of the open chat.
 */
export function useSessionAtWork(session: Session) {
  const now = useSessionActivityNow([session]);
  const isTyping = useChatStore((chat) => chat.sessionId === session.id && chat.isTyping);
  return { now, isTyping };
}

/** The current time. The caller is drawn again when the activity of a session is no longer live. */
export function useSessionActivityNow(sessions: readonly Pick<Session, 'activity'>[]): number {
  const now = Date.now();
  useRedrawAt(nextSessionActivityExpiry(sessions, now));
  return now;
}

export function buildSessionDisplay(input: SessionDisplayInput): SessionDisplay {
  const { session, hideProjectName = true } = input;
  const parts = [
    !input.hideMachineName && (session.machineName?.trim() || input.fallbackMachineName),
    !hideProjectName && (getProjectDirName(session.workDir) || session.workDir),
    !input.hideAgentLabel && getAgentDisplayName(session.agentType),
  ];
  return {
    metaLabel: joinFacts(...parts),
    summary: getSessionListSummary(session, input),
    timeStr: formatSessionClockTime(shownTime(input), input.language, input.now),
  };
}

/** The time of the last message or event. For a session without messages, the time of its creation. */
function shownTime({ session, preview, previewAt }: SessionDisplayInput): string | null {
  const said =
    preview == null
      ? session.lastVisibleEventAt || session.lastMessagePreviewAt
      : latestTime([previewAt, session.lastVisibleEventAt]);
  return said || ((preview ?? session.lastMessagePreview)?.trim() ? null : session.createdAt);
}

/** The line shows the first of these: draft, message on its way, running tools, last message. */
export function getSessionListSummary(
  session: Pick<Session, 'activity' | 'lastMessagePreview'>,
  options: SessionListSummaryOptions = {},
): SessionListSummary {
  const liveActivity = getSessionLiveActivity(session, options);
  const showPulse = liveActivity !== null || options.isTyping === true;

  const show = (preview: string | null | undefined) =>
    formatSessionPreviewForDisplay(preview?.trim(), {
      ...(options.imageLabel !== undefined && { image: options.imageLabel }),
      ...(options.imagesLabel && { images: options.imagesLabel }),
      ...(options.fileLabel !== undefined && { file: options.fileLabel }),
      ...(options.filesLabel && { files: options.filesLabel }),
    });
  const last = (options.preview ?? session.lastMessagePreview)?.trim();
  // The question is still the last message when it was answered, or when the person has stopped the turn.
  const isQuestion = last === APPROVAL_PREVIEW_TEXT;
  const question = waitsForPerson(session.activity) ? options.approvalLabel || last : '';
  const draft = options.draft?.trim() ?? '';
  const sending = show(options.sendingPreview);

  const isDraft = draft !== '';
  const isSending = !isDraft && sending !== '';
  const text =
    draft ||
    sending ||
    getToolLine(liveActivity, options) ||
    (isQuestion ? question : show(last)) ||
    (showPulse && options.workingLabel) ||
    '';
  return {
    text,
    isDraft,
    isSending,
    showPulse,
    useActiveColor: (showPulse || isSending) && !isDraft,
    liveActivity,
  };
}

function getToolLine(activity: SessionActivity | null, options: SessionListSummaryOptions): string {
  if (activity?.runPhase !== 'tool_running') return '';
  const running = (options.toolRunningLabel || options.workingLabel || '').trim();
  const counted = (activity.toolCallCount ?? 0) > 0 && options.toolRunningCountLabel?.trim();
  return counted || running;
}

/** The rows show the `metaLabel` of `buildSessionDisplay` instead. */
export function getSessionListMetaLabel(row: {
  machineName?: string | null;
  agentLabel?: string | null;
}): string {
  return joinFacts(row.machineName?.trim(), row.agentLabel?.trim());
}
