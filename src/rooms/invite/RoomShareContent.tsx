/*
 * Chooses between a loading state, a failure with a retry, and the QR card with the link's text.
 * `resolveRoomShare` picks one target, and both cards get its link and purpose, so they agree.
 */
import { useTranslation } from 'react-i18next';
import type { RoomJoinPolicy } from '@/model/room/room';
import { LoadState } from '@/ui/status/LoadState';
import { RoomInviteQr } from './RoomInviteQr';
import { RoomShareLink } from './RoomShareLink';
import { resolveRoomShare } from './roomShare';

interface Props {
  roomName: string;
  /**
   * Shared when the room is closed. Otherwise the invitation link is needed.
   */
  roomUrl: string;
  /** Empty if the room has no invitation link. */
  inviteUrl: string;
  joinPolicy: RoomJoinPolicy;
  loading: boolean;
  onRetry(): void;
}

export function RoomShareContent({ roomName, joinPolicy, ...share }: Props) {
  const { t } = useTranslation();
  // A closed room shares its own address, which is known already, so it doesn't wait.
  if (share.loading && joinPolicy !== 'closed') return <LoadState state="loading" />;
  const target = resolveRoomShare(share.roomUrl, share.inviteUrl, joinPolicy);
  // Loading is over here, so a missing target means that an open or approval room got no
  // invitation link.
  if (!target) {
    return (
      <LoadState state="failed" text={t('spaces_manage_load_failed')} onRetry={share.onRetry} />
    );
  }
  const { url, purpose, hintKey } = target;
  return (
    <>
      <RoomInviteQr value={url} roomName={roomName} purpose={purpose} hint={t(hintKey)} />
      {/* The `key` removes the mark "copied" when the link changes. */}
      <RoomShareLink key={url} url={url} purpose={purpose} roomName={roomName} />
    </>
  );
}
