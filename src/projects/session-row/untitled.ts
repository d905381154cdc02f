import type { TFunction } from 'i18next';
import type { Session } from '@/model/session/session';

/**
 * The text that is shown in place of a session's missing title. The chat of a manager's worker shows the
 * worker's id instead.
 */
export const UNTITLED = {
  list: 'new_conversation',
  header: 'untitled_conversation',
} as const;

/** The session's name in lists, and in questions about the session. */
export const listedName = ({ title }: Pick<Session, 'title'>, t: TFunction): string =>
  title || t(UNTITLED.list);
