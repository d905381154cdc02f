import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import { getProjectDirName, latestTime } from '@/model/project/projectGroups';
import { SESSION_ACTIVITY_STALE_MS, type Session } from '@/model/session/session';
import {
  getSessionListSummary,
  type SessionListSummary,
  type SessionListSummaryOptions,
} from '@/model/session/sessionPreview';
import { formatSessionClockTime } from '@/model/text/clockLabel';
import { joinFacts } from '@/model/text/joinFacts';
import { toMs } from '@/model/text/time';

export interface SessionDisplay {
  metaLabel: string;
  summary: SessionListSummary;
  /** Empty where no time goes with what is shown. */
  timeStr: string;
}

export interface SessionDisplayInput extends SessionListSummaryOptions {
  session: Session;
  now: number;
  language: string;
  /** The time of `preview`. */
  previewAt?: string;
  fallbackMachineName?: string;
  hideMachineName?: boolean;
  /** True unless given. */
  hideProjectName?: boolean;
  hideAgentLabel?: boolean;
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

/** The time of creation stands only beside a session in which nothing was said. */
function shownTime({ session, preview, previewAt }: SessionDisplayInput): string | null {
  const said =
    preview == null
      ? session.lastVisibleEventAt || session.lastMessagePreviewAt
      : latestTime([previewAt, session.lastVisibleEventAt]);
  return said || ((preview ?? session.lastMessagePreview)?.trim() ? null : session.createdAt);
}

/** The first moment after `now` at which one of the sessions no longer counts as working. */
export function nextSessionActivityExpiry(
  sessions: readonly Pick<Session, 'activity'>[],
  now: number,
): number | null {
  let next: number | null = null;
  for (const { activity } of sessions) {
    const reportedAt = toMs(activity?.updatedAt);
    const expiry = reportedAt + SESSION_ACTIVITY_STALE_MS + 1;
    if (reportedAt > 0 && expiry > now && (next === null || expiry < next)) next = expiry;
  }
  return next;
}
