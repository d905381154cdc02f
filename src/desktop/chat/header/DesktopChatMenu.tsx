import { type Href, router } from 'expo-router';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Chat } from '@/chat/chat';
import { canShowSessionSchedules } from '@/chat/details/sessionDetails';
import { RenameSessionModal } from '@/chat/header/RenameSessionModal';
import { useSessionRename } from '@/chat/header/useSessionRename';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { ConversationSchedules } from '@/schedules/ConversationSchedules';
import { apiPath } from '@/service/http/apiRequests';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import {
  DesktopContextMenu,
  type DesktopContextMenuProps,
} from '@/ui/desktop/menu/DesktopContextMenu';
import { useModelState } from '@/ui/useModel';
import { useHasActiveSchedules } from './useHasActiveSchedules';

interface Props extends Pick<DesktopContextMenuProps, 'menu'> {
  chat: Chat;
  showToast(message: string): void;
}

/** What can be done with the session, on its title. */
export function DesktopChatMenu({ chat, menu, showToast }: Props) {
  const { t } = useTranslation();
  const rename = useSessionRename();
  const openFileDrawer = useSheetsStore((sheets) => sheets.openFileDrawer);
  const { session, canManage, agentIdentityId, linkedRoomBinding, machineOffline } =
    useModelState(chat);
  const { sessionId } = chat.session;
  const canSchedule = canShowSessionSchedules(canManage, agentIdentityId, linkedRoomBinding);
  const schedules = useHasActiveSchedules(sessionId, canSchedule);
  const [showsSchedules, setShowsSchedules] = useState(false);

  const own = [
    { label: t('rename_session'), onSelect: () => session && rename.open(session) },
    ...(schedules.hasActiveSchedules
      ? [{ label: t('schedules_title'), onSelect: () => setShowsSchedules(true) }]
      : []),
    {
      label: t('delete_session'),
      destructive: true,
      onSelect: () => void chat.sessionActions.handleDeletePress(),
    },
  ];
  const openAgent = () =>
    router.navigate(apiPath`/(main)/agents/${agentIdentityId ?? ''}/settings` as Href);

  return (
    <>
      <DesktopContextMenu
        menu={menu}
        actions={[
          {
            label: t('file_browser'),
            onSelect: () =>
              machineOffline ? showToast(t('machine_offline_error')) : openFileDrawer(),
          },
          ...(canManage ? own : []),
          ...(agentIdentityId ? [{ label: t('agents_view_owner'), onSelect: openAgent }] : []),
        ]}
      />
      <RenameSessionModal rename={rename} />
      {showsSchedules && schedules.hasActiveSchedules && (
        <DesktopDialog
          title={t('schedules_title')}
          onClose={() => {
            setShowsSchedules(false);
            schedules.refresh();
          }}
        >
          <ConversationSchedules desktop sessionId={sessionId} showHeading={false} />
        </DesktopDialog>
      )}
    </>
  );
}
