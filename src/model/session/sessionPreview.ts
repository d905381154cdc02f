import { APPROVAL_PREVIEW_TEXT } from '@/model/message/messagePayload';
import { formatSessionPreviewForDisplay } from '@/model/message/messagePreview';
import {
  getSessionLiveActivity,
  type LiveActivityOptions,
  type Session,
  type SessionActivity,
} from '@/model/session/session';
import { joinFacts } from '@/model/text/joinFacts';

export interface SessionListSummaryOptions extends LiveActivityOptions {
  isTyping?: boolean;
  /** The unsent text of the composer. */
  draft?: string | null;
  /** The preview of a message on its way. */
  sendingPreview?: string | null;
  /** Shown in place of the session's own preview. */
  preview?: string | null;
  imageLabel?: string;
  imagesLabel?: (count: number) => string;
  fileLabel?: string;
  filesLabel?: (count: number) => string;
  /** Already filled with the number of tool calls. */
  toolRunningCountLabel?: string;
  toolRunningLabel?: string;
  workingLabel?: string;
  /**
   * Shown while an agent's question waits for the person. Without it, the record's own preview text is
   * shown.
   */
  approvalLabel?: string;
}

export interface SessionListSummary {
  text: string;
  isDraft: boolean;
  isSending: boolean;
  showPulse: boolean;
  useActiveColor: boolean;
  liveActivity: SessionActivity | null;
}

function getToolLine(activity: SessionActivity | null, options: SessionListSummaryOptions): string {
  if (activity?.runPhase !== 'tool_running') return '';
  const running = (options.toolRunningLabel || options.workingLabel || '').trim();
  const counted = (activity.toolCallCount ?? 0) > 0 && options.toolRunningCountLabel?.trim();
  return counted || running;
}

/** The one line under a session's title: draft, message on its way, running tools, last message. */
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
  // When the person stops the turn, its question stays the last message but needs no answer any more.
  const isQuestion = last === APPROVAL_PREVIEW_TEXT;
  const question = session.activity ? options.approvalLabel || last : '';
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

export function getSessionListMetaLabel(row: {
  machineName?: string | null;
  agentLabel?: string | null;
}): string {
  return joinFacts(row.machineName?.trim(), row.agentLabel?.trim());
}
