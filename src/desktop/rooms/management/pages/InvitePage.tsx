/*
 * Shows a room's share link as a QR code and as a text to copy. The page asks the management to
 * load the invitation, but receives the result through its props, from which it derives the link.
 * Without a link it shows either the loading state or a card to retry. The buttons that reset or
 * close the invitation only report to the caller.
 */
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { RoomManagement } from '@/desktop/rooms/management/roomManagement';
import type { Room, RoomInvitation } from '@/model/room/room';
import { RoomInviteQr } from '@/rooms/invite/RoomInviteQr';
import { buildDesktopRoomInvitation, resolveDesktopRoomShareUrl } from '@/rooms/invite/roomShare';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { CopyButton } from '@/ui/input/CopyButton';
import { COPIED_FOR_MS, useCopyFeedback } from '@/ui/input/useCopyFeedback';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  management: RoomManagement;
  room: Room;
  invite: RoomInvitation | null;
  loading: boolean;
  canManage: boolean;
  onReset(): void;
  /**
   * Closes the invitation, not this page: it belongs to the button labelled with
   * "spaces_invitation_close".
   */
  onClose(): void;
}

/** Members can share the room's link here, and the owner can reset it. */
export function InvitePage({ management, room, invite, loading, canManage, ...actions }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  // Whenever the room was read again, the link is loaded again too, because it may have changed.
  // biome-ignore lint/correctness/useExhaustiveDependencies(room): each read returns a new object
  useEffect(() => {
    void management.loadInvite();
  }, [management, room]);

  // Derived on each render from the room and the invitation, so a new value of either replaces the
  // QR code and the text together.
  const url = resolveDesktopRoomShareUrl(room, invite);
  if (!url) {
    // Checked only when there is no link. A link that is already known therefore stays visible
    // while it is loaded again, and the error card appears only once loading has ended without
    // one.
    if (loading) return <LoadState state="loading" />;
    return (
      <DesktopStateCard
        role="alert"
        icon="warning-outline"
        iconTone="error"
        title={t('spaces_manage_load_failed')}
      >
        <DesktopMachineAction compact label={t('retry')} onPress={management.loadInvite} />
      </DesktopStateCard>
    );
  }
  // A closed room can still have a link to show. The flag then goes into the wording of the
  // invitation, and it hides both buttons, even from someone who can manage the room.
  const closed = room.joinPolicy === 'closed';
  const { purpose, hint, text } = buildDesktopRoomInvitation(t, room.name, url, closed);
  return (
    <>
      <RoomInviteQr value={url} roomName={room.name} purpose={purpose} hint={hint} />
      <InvitationText text={text} />
      {canManage && !closed && (
        <View style={styles.actions}>
          <DesktopMachineAction
            compact
            destructive
            label={t('spaces_invite_reset')}
            onPress={actions.onReset}
            testID="desktop-room-invite-reset"
          />
          <DesktopMachineAction
            compact
            destructive
            label={t('spaces_invitation_close')}
            onPress={actions.onClose}
            testID="desktop-room-invite-close"
          />
        </View>
      )}
    </>
  );
}

/**
 * Shows exactly the string that the button copies, and keeps it selectable, so it can still be
 * copied by hand when the button fails.
 */
function InvitationText({ text }: { text: string }) {
  const styles = useStyles();
  const { t } = useTranslation();
  // One status drives two places: "copied" marks the button, and "failed" fills the error line
  // below the section.
  const [status, copy] = useCopyFeedback(text, COPIED_FOR_MS);
  return (
    <>
      <Section
        title={t('spaces_invites_title')}
        action={
          <CopyButton
            label={t('copy')}
            isCopied={status === 'copied'}
            onPress={copy}
            testID="desktop-room-invite-copy"
          />
        }
      >
        <Text selectable step="desktop.body" style={styles.text} testID="desktop-room-invite-text">
          {text}
        </Text>
      </Section>
      <ErrorLine text={status === 'failed' ? t('spaces_share_copy_failed') : null} />
    </>
  );
}

const useStyles = themedStyles(() => ({
  text: { padding: 14 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
}));
