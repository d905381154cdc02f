import { useTranslation } from 'react-i18next';
import type { Session } from '@/model/session/session';
import { useSessionUnreadCount } from '@/projects/sessionUnreadCounts';
import { useAuthStore } from '@/service/sign-in/authStore';
import { describeSessionRow } from './describeSessionRow';

export function useSessionRow(session: Session) {
  const { t } = useTranslation();
  const accountId = useAuthStore((state) => state.user?.id);
  const unreadCount = useSessionUnreadCount(session.id);
  return { ...describeSessionRow(session, { accountId, unreadCount }, t), unreadCount };
}
