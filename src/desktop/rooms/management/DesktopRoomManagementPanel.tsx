import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { useAccountId } from '@/agents/agentPorts';
import { DesktopRoomAgentDetailsDialog } from '@/desktop/rooms/agents/DesktopRoomAgentDetailsDialog';
import { useDesktopNavigationRouter } from '@/desktop/shell/navigation/useDesktopNavigationRouter';
import type { RoomMember } from '@/model/room';
import { addRoomAgentHref } from '@/rooms/agents/roomAgentRoutes';
import { isRoomReadOnly } from '@/rooms/roomStanding';
import { whileSameAccount } from '@/service/whileSameAccount';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopPageHeader } from '@/ui/desktop/DesktopPage';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { ErrorLine } from '@/ui/ErrorLine';
import { LoadState } from '@/ui/LoadState';
import { themedStyles } from '@/ui/themedStyles';
import { useModel } from '@/ui/useModel';
import { desktopRoomManagementClient } from './desktopRoomManagementClient';
import { carryOut, type DesktopRoomConfirmAction, endsPresence } from './dialogs/confirmation';
import { DesktopRoomConfirmDialog } from './dialogs/DesktopRoomConfirmDialog';
import { DesktopRoomMemberDetailDialog } from './dialogs/DesktopRoomMemberDetailDialog';
import { DesktopRoomRenameDialog } from './dialogs/DesktopRoomRenameDialog';
import { HintedScroll } from './HintedScroll';
import type { DesktopRoomManagementPage } from './managementPage';
import { InvitePage } from './pages/InvitePage';
import { ManagePage } from './pages/ManagePage';
import { MembersPage } from './pages/MembersPage';
import { OverviewPage } from './pages/OverviewPage';
import {
  createRoomManagement,
  type RoomManagement,
  type RoomManagementState,
} from './roomManagement';
import { resolveDesktopRoomPermissions } from './roomPermissions';

export interface DesktopRoomManagementPanelProps {
  roomId: string;
  page: DesktopRoomManagementPage;
  onNavigate(page: DesktopRoomManagementPage): void;
  onBack(): void;
  /** The room is out of reach: `onBack` unless given. */
  onUnavailableBack?(): void;
  /** The person has left the room, dissolved it or deleted it from the list. */
  onExitRoom?(): void;
  /** Given by a dialog, which shows a button for it. */
  onClose?(): void;
  showBack?: boolean;
  /** One of the panel's own dialogs lies above it, or none any more. */
  onNestedDialogChange?(isOpen: boolean): void;
}

/** What lies above the page. */
type Dialog =
  | { kind: 'confirm'; action: DesktopRoomConfirmAction }
  | { kind: 'rename'; name: string }
  | { kind: 'member'; member: RoomMember }
  | { kind: 'agent'; agentIdentityId: string };

/** A room's details and management; its owner decides where each page stands. */
export function DesktopRoomManagementPanel(props: DesktopRoomManagementPanelProps) {
  const accountId = useAccountId();
  if (!accountId) return <LoadState state="loading" />;
  // Nothing that was open or typed goes over to another account or room.
  return <Panel key={`${accountId} ${props.roomId}`} accountId={accountId} {...props} />;
}

function Panel(props: DesktopRoomManagementPanelProps & { accountId: string }) {
  const { accountId, roomId, page, onNestedDialogChange, onBack } = props;
  const { onUnavailableBack = onBack, onExitRoom = onBack, onClose } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const [dialog, setDialog] = useState<Dialog | null>(null);
  const [editedPage, setEditedPage] = useState<DesktopRoomManagementPage | null>(null);
  const [state, management] = useModel(
    () =>
      createRoomManagement({
        ...{ accountId, roomId },
        isSignedIn: whileSameAccount(),
        client: desktopRoomManagementClient,
      }),
    [accountId, roomId],
  );
  const { room, members, failure } = state;
  const permissions = resolveDesktopRoomPermissions(accountId, room, members);
  const isEditing = editedPage === page && permissions.canManage;

  const hasDialog = dialog !== null;
  useEffect(() => {
    if (!hasDialog) return;
    onNestedDialogChange?.(true);
    return () => onNestedDialogChange?.(false);
  }, [hasDialog, onNestedDialogChange]);

  const open = (next: Dialog) => {
    management.clearFailure();
    setDialog(next);
  };
  const confirm = (action: DesktopRoomConfirmAction) => open({ kind: 'confirm', action });
  const goBack = failure === 'unavailable' ? onUnavailableBack : onBack;
  const titles = {
    overview: room?.name ?? t('spaces_settings_title'),
    members: t('spaces_all_members'),
    invite: t('spaces_share_room'),
    manage: t('spaces_group_management'),
  };
  const roomName = room?.name ?? '';

  function drawPage() {
    if (!room) return <NoRoom {...{ state, management }} onBack={onUnavailableBack} />;
    switch (page) {
      case 'overview':
        return (
          <OverviewPage
            {...{ accountId, room, members, permissions }}
            onNavigate={props.onNavigate}
            onRename={() => open({ kind: 'rename', name: room.name })}
            onAddAgent={() => {
              onClose?.();
              router.navigate(addRoomAgentHref(roomId));
            }}
            onOpenAgent={(agentIdentityId) => open({ kind: 'agent', agentIdentityId })}
            onLeave={() => confirm({ kind: 'leave', roomName })}
            onDeleteRecord={() =>
              confirm({
                ...{ kind: 'delete-record', roomName },
                active: !isRoomReadOnly(room),
              })
            }
          />
        );
      case 'members':
        return (
          <MembersPage
            {...{ accountId, members }}
            editing={isEditing}
            onSelect={(member) => open({ kind: 'member', member })}
            onRemove={(member) => confirm({ kind: 'remove', member })}
          />
        );
      case 'invite':
        return (
          <InvitePage
            {...{ management, room }}
            invite={state.invite}
            loading={state.inviting}
            canManage={permissions.canManage}
            onReset={() => confirm({ kind: 'reset-invite' })}
            onClose={() => confirm({ kind: 'close-invite' })}
          />
        );
      case 'manage':
        return permissions.canManage ? (
          <ManagePage
            {...{ room }}
            requests={state.requests}
            busy={!!state.busy}
            onPolicy={(joinPolicy) => confirm({ kind: 'policy', joinPolicy })}
            onLimit={(count) => void management.setAgentLimit(count)}
            onReview={(request, decision) => confirm({ kind: 'review', request, decision })}
            onDissolve={() => confirm({ kind: 'dissolve', roomName })}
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
        title={titles[page]}
        onBack={props.showBack === false ? undefined : goBack}
        actions={
          <>
            {page === 'members' && permissions.canManage && (
              <DesktopMachineAction
                compact
                label={t(isEditing ? 'done' : 'spaces_manage_title')}
                onPress={() => setEditedPage(isEditing ? null : page)}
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
          <ErrorLine text={t('spaces_manage_action_failed')} style={styles.words} />
          <DesktopMachineAction
            compact
            label={t('retry')}
            busy={state.loading}
            onPress={management.reload}
          />
        </View>
      )}
      <HintedScroll key={page}>
        <View style={styles.column}>{drawPage()}</View>
      </HintedScroll>
      {dialog && (
        <OpenDialog
          {...{ dialog, setDialog, state, management, roomId, onClose }}
          onExitRoom={onExitRoom}
        />
      )}
    </View>
  );
}

interface StateProps {
  state: RoomManagementState;
  management: RoomManagement;
}

function NoRoom({ state, management, onBack }: StateProps & { onBack(): void }) {
  const { t } = useTranslation();
  if (state.failure === 'unavailable') {
    return (
      <DesktopStateCard
        role="alert"
        icon="lock-closed-outline"
        title={t('spaces_unavailable_title')}
        body={t('spaces_unavailable_body')}
        testID="desktop-room-unavailable"
      >
        <DesktopMachineAction compact label={t('back')} onPress={onBack} />
      </DesktopStateCard>
    );
  }
  if (!state.failure) return <LoadState state="loading" />;
  return (
    <DesktopStateCard
      role="alert"
      icon="warning-outline"
      iconTone="error"
      title={t('spaces_manage_load_failed')}
    >
      <DesktopMachineAction
        compact
        label={t('retry')}
        busy={state.loading}
        onPress={management.reload}
      />
    </DesktopStateCard>
  );
}

interface DialogProps extends StateProps {
  roomId: string;
  dialog: Dialog;
  setDialog(dialog: Dialog | null): void;
  onExitRoom(): void;
  onClose?(): void;
}

function OpenDialog({ dialog, setDialog, state, management, ...props }: DialogProps) {
  const close = () => setDialog(null);
  const busy = !!state.busy;
  const failed = !!state.failure;
  switch (dialog.kind) {
    case 'confirm': {
      const { action } = dialog;
      return (
        <DesktopRoomConfirmDialog
          {...{ action, busy, failed }}
          onCancel={close}
          onConfirm={async () => {
            if (!(await carryOut(management, action))) return;
            close();
            if (endsPresence(action)) props.onExitRoom();
          }}
        />
      );
    }
    case 'rename':
      return (
        <DesktopRoomRenameDialog
          {...{ busy, failed }}
          value={dialog.name}
          onChange={(name) => setDialog({ kind: 'rename', name })}
          onCancel={close}
          onConfirm={async () => {
            if (await management.rename(dialog.name)) close();
          }}
        />
      );
    case 'member':
      return (
        <DesktopRoomMemberDetailDialog
          member={dialog.member}
          members={state.members}
          onClose={close}
        />
      );
    case 'agent':
      return (
        <DesktopRoomAgentDetailsDialog
          roomId={props.roomId}
          agentIdentityId={dialog.agentIdentityId}
          onLeave={props.onClose}
          onClose={() => {
            close();
            // Its work mode may be another, or it may be gone.
            void management.reload();
          }}
        />
      );
  }
}

const useStyles = themedStyles((colors) => ({
  panel: { flex: 1, backgroundColor: colors.bg },
  failure: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingTop: 12,
  },
  words: { flex: 1 },
  column: { width: '100%', maxWidth: 760, alignSelf: 'center', gap: 20, padding: 16 },
}));
