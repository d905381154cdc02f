/*
 * Renders the context menu of a chat's title, together with the rename modal and the schedules
 * dialog that its entries open. The chat's state decides which entries appear, and a separate
 * model per session tells whether there are active schedules to list. That model is refreshed when
 * the menu opens and again when the dialog closes. The file entry only opens the drawer in the
 * shared sheets store; the files themselves are drawn elsewhere.
 */
import { type Href, router } from 'expo-router';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Chat } from '@/chat/chat';
import { canShowSessionSchedules } from '@/chat/details/sessionDetails';
import { RenameSessionModal } from '@/chat/header/RenameSessionModal';
import { useSessionRename } from '@/chat/header/useSessionRename';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { createActiveSchedules } from '@/schedules/activeSchedules';
import { ConversationSchedules } from '@/schedules/ConversationSchedules';
import { scheduleClient } from '@/schedules/scheduleClient';
import { apiPath } from '@/service/http/apiRequests';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import {
  DesktopContextMenu,
  type DesktopContextMenuProps,
} from '@/ui/desktop/menu/DesktopContextMenu';
import { useModel, useModelState } from '@/ui/useModel';

interface Props extends Pick<DesktopContextMenuProps, 'menu'> {
  chat: Chat;
  showToast(message: string): void;
}

/** The session's menu. It opens from the chat's title. */
export function DesktopChatMenu({ chat, menu, showToast }: Props) {
  const { t } = useTranslation();
  const rename = useSessionRename();
  const openFileDrawer = useSheetsStore((sheets) => sheets.openFileDrawer);
  const { session, canManage, agentIdentityId, machineOffline } = useModelState(chat);
  const { sessionId } = chat.session;
  const canSchedule = canShowSessionSchedules(canManage, agentIdentityId);
  // Gets null instead of an id when this chat may not show schedules. Both values that decide the
  // argument are dependencies, so the model follows a change of session or of permission.
  const [{ hasActive: hasSchedules }, schedules] = useModel(
    () => createActiveSchedules(canSchedule ? sessionId : null, scheduleClient),
    [sessionId, canSchedule],
  );
  /**
   * The session whose scheduled tasks are shown in a dialog. The dialog closes when its own list is empty
   * (`onEmpty`). It ignores `hasSchedules`, because the person may be typing in the dialog.
   */
  const [scheduledId, showSchedulesOf] = useState<string | null>(null);
  // A boolean, so that an anchor that moves while the menu is open does not run the effect below
  // again.
  const isOpen = !!menu.anchor;
  // Loads the tasks when the menu opens, because the agent may have changed them since the chat was opened.
  useEffect(() => {
    if (isOpen) void schedules.refresh();
  }, [isOpen, schedules]);
  // Serves the dialog's own close and `onEmpty`. The refresh brings the menu's entry in line with
  // what was changed in the dialog.
  const closeSchedules = () => {
    showSchedulesOf(null);
    void schedules.refresh();
  };

  const ownerActions = [
    { label: t('rename_session'), onSelect: () => session && rename.open(session) },
    ...(hasSchedules
      ? [{ label: t('schedules_title'), onSelect: () => showSchedulesOf(sessionId) }]
      : []),
    {
      label: t('delete_session'),
      destructive: true,
      onSelect: () => void chat.sessionActions.handleDeletePress(),
    },
  ];
  // The entry exists only with an `agentIdentityId`, so the empty fallback just satisfies the
  // type.
  const openAgent = () =>
    router.navigate(apiPath`/(main)/agents/${agentIdentityId ?? ''}/settings` as Href);

  // The dialog needs the stored id to equal the current one. If it was opened for "s1" and the
  // chat becomes "s2", it disappears without a reset.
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
          ...(canManage ? ownerActions : []),
          ...(agentIdentityId ? [{ label: t('agents_view_owner'), onSelect: openAgent }] : []),
        ]}
      />
      <RenameSessionModal rename={rename} />
      {canSchedule && scheduledId === sessionId && (
        <DesktopDialog title={t('schedules_title')} onClose={closeSchedules}>
          <ConversationSchedules
            sessionId={sessionId}
            showHeading={false}
            onEmpty={closeSchedules}
          />
        </DesktopDialog>
      )}
    </>
  );
}
