import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { useAccountId } from '@/agents/agentPorts';
import type { OpenWork } from '@/chat/ending/conversationEnd';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { addRoomAgentHref } from '@/rooms/agents/roomAgentRoutes';
import { readWorkInRoom } from '@/rooms/agents/workInRoom';
import { recordDeletionOf } from '@/rooms/roomConfirmations';
import { outsiderTitle, resolveDesktopRoomPermissions } from '@/rooms/roomPermissions';
import { type RoomPage, roomPageTitle } from '@/rooms/settings/roomPages';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopPageHeader } from '@/ui/desktop/DesktopPage';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { desktopNarrowColumn } from '@/ui/desktop/workspaceMetrics';
import { HintedScroll } from '@/ui/frame/HintedScroll';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { LoadState } from '@/ui/status/LoadState';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel } from '@/ui/useModel';
import { desktopRoomManagementClient } from './desktopRoomManagementClient';
import type { DesktopRoomConfirmAction } from './dialogs/confirmation';
import { ManagementDialog, type ShownDialog } from './dialogs/ManagementDialog';
import { changeFailureIn } from './managedRoom';
import { NoRoom } from './NoRoom';
import { InvitePage } from './pages/InvitePage';
import { ManagePage } from './pages/ManagePage';
import { MembersPage } from './pages/MembersPage';
import { OverviewPage } from './pages/OverviewPage';
import { createRoomManagement } from './roomManagement';

export type DesktopRoomManagementPage = RoomPage;

interface Props {
  roomId: string;
  page: DesktopRoomManagementPage;
  onNavigate(page: DesktopRoomManagementPage): void;
  onBack(): void;
  /** Called in place of `onBack` if the room is unavailable. */
  onUnavailableBack?(): void;
  /** Called when the person has left the room, dissolved it, or deleted it from the list. */
  onExitRoom?(): void;
  /** Set if the panel is in a dialog. The panel then has a close button. */
  onClose?(): void;
  showBack?: boolean;
  /** Reports whether the panel has opened a dialog, which covers the panel. */
  onNestedDialogChange?(isOpen: boolean): void;
}

/** A room's details and management. The surrounding component shows the panel in a dialog or as a page. */
export function DesktopRoomManagementPanel(props: Props) {
  const accountId = useAccountId();
  if (!accountId) return <LoadState state="loading" />;
  // The key makes sure that nothing that was open or typed is kept for another account or room.
  return <Panel key={`${accountId} ${props.roomId}`} accountId={accountId} {...props} />;
}

function Panel(props: Props & { accountId: string }) {
  const { accountId, roomId, page, onNestedDialogChange, onBack } = props;
  const { onUnavailableBack = onBack, onExitRoom = onBack, onClose } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const [dialog, setDialog] = useState<ShownDialog | null>(null);
  const [isEditing, setIsEditing] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies(page): each page opens without the buttons for editing
  useEffect(() => setIsEditing(false), [page]);
  const [state, management] = useModel(
    () =>
      createRoomManagement({
        accountId,
        roomId,
        isSignedIn: whileSameAccount(),
        client: desktopRoomManagementClient,
      }),
    [accountId, roomId],
  );
  const { room, members, failure } = state;
  const permissions = resolveDesktopRoomPermissions(accountId, room, members);

  const hasDialog = dialog !== null;
  // A layout effect reports that the upper dialog has closed before the focus returns to the lower dialog.
  // If the report came later, the next Escape would not close the lower dialog.
  useLayoutEffect(() => {
    if (!hasDialog) return;
    onNestedDialogChange?.(true);
    return () => onNestedDialogChange?.(false);
  }, [hasDialog, onNestedDialogChange]);

  const open = (next: ShownDialog) => {
    management.clearFailure();
    setDialog(next);
  };
  const confirm = (action: DesktopRoomConfirmAction) => open({ kind: 'confirm', action });
  const isReading = useRef(false);
  /** Opens the question once it is known what the person's own agents do in the room. A second press waits for it. */
  async function confirmEnd(
    reading: () => Promise<OpenWork>,
    describe: (openWork: OpenWork) => DesktopRoomConfirmAction,
  ): Promise<void> {
    if (isReading.current) return;
    isReading.current = true;
    const openWork = await reading();
    isReading.current = false;
    confirm(describe(openWork));
  }
  const confirmExit = (kind: 'leave' | 'dissolve') =>
    confirmEnd(management.readOpenWork, (openWork) => ({ kind, roomName, openWork }));
  const goBack = failure === 'unavailable' ? onUnavailableBack : onBack;
  const titleKey = roomPageTitle(page);
  const roomName = room?.name ?? '';

  function drawPage() {
    if (!room) return <NoRoom state={state} management={management} onBack={onUnavailableBack} />;
    switch (page) {
      case 'overview':
        return (
          <OverviewPage
            accountId={accountId}
            room={room}
            members={members}
            permissions={permissions}
            onNavigate={props.onNavigate}
            onRename={() => open({ kind: 'rename' })}
            onAddAgent={() => {
              onClose?.();
              router.navigate(addRoomAgentHref(roomId));
            }}
            onOpenAgent={(agentIdentityId) => open({ kind: 'agent', agentIdentityId })}
            onLeave={() => confirmExit('leave')}
            onDeleteRecord={() => confirm(recordDeletionOf(room))}
          />
        );
      case 'members':
        return (
          <MembersPage
            accountId={accountId}
            members={members}
            editing={isEditing && permissions.canManage}
            onSelect={(member) => open({ kind: 'member', member })}
            onRemove={(member) =>
              confirmEnd(
                () => readWorkInRoom([member]),
                (openWork) => ({ kind: 'remove', roomName, member, openWork }),
              )
            }
          />
        );
      case 'invite':
        return permissions.canViewInvite ? (
          <InvitePage
            management={management}
            room={room}
            invite={state.invite}
            loading={state.inviting || state.busy === 'resetInvite'}
            canManage={permissions.canManage}
            onReset={() => confirm({ kind: 'reset-invite', roomName })}
            onClose={() => confirm({ kind: 'close-invite', roomName })}
          />
        ) : (
          <DesktopStateCard icon="lock-closed-outline" title={t(outsiderTitle(room))} />
        );
      case 'manage':
        return permissions.canManage ? (
          <ManagePage
            room={room}
            requests={state.requests}
            busy={!!state.busy}
            onPolicy={(joinPolicy) => confirm({ kind: 'policy', joinPolicy })}
            onLimit={(count) => void management.setAgentLimit(count)}
            onReview={(request, decision) => confirm({ kind: 'review', request, decision })}
            onDissolve={() => confirmExit('dissolve')}
          />
        ) : (
          <DesktopStateCard
            icon="lock-closed-outline"
            title={t('spaces_owner_only_management')}
            body={t('spaces_owner_only_management_help')}
          />
        );
    }
  }

  return (
    <View style={styles.panel} testID={`desktop-room-page-${page}`}>
      <DesktopPageHeader
        narrow
        title={titleKey ? t(titleKey) : (room?.name ?? t('spaces_settings_title'))}
        onBack={props.showBack === false ? undefined : goBack}
        actions={
          <>
            {page === 'members' && permissions.canManage && (
              <DesktopMachineAction
                compact
                label={t(isEditing ? 'done' : 'spaces_manage_title')}
                onPress={() => setIsEditing(!isEditing)}
                testID="desktop-room-edit-members"
              />
            )}
            {onClose && (
              <DesktopIconButton
                icon="close"
                label={t('close')}
                onPress={onClose}
                testID="desktop-room-close"
              />
            )}
          </>
        }
      />
      {room && failure && !dialog && (
        <View style={styles.failure}>
          <ErrorLine
            text={t(changeFailureIn(state) ?? 'spaces_manage_load_failed')}
            style={styles.words}
          />
          <DesktopMachineAction
            compact
            label={t('retry')}
            busy={state.loading}
            onPress={management.reload}
          />
        </View>
      )}
      <HintedScroll key={page} style={styles.page}>
        <View style={styles.column}>{drawPage()}</View>
      </HintedScroll>
      {dialog && (
        <ManagementDialog
          dialog={dialog}
          setDialog={setDialog}
          state={state}
          management={management}
          roomId={roomId}
          onClose={onClose}
          onExitRoom={onExitRoom}
        />
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  panel: { flex: 1, backgroundColor: colors.bg },
  failure: {
    ...desktopNarrowColumn,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingTop: 12,
  },
  words: { flex: 1 },
  page: { flex: 1 },
  column: { ...desktopNarrowColumn, gap: 20, paddingVertical: 16 },
}));
