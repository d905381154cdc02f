import { Fragment } from 'react';
import { useTranslation } from 'react-i18next';
import type { RoomJoinPolicy } from '@/model/room/room';
import { LoadState } from '@/ui/status/LoadState';
import { RoomInviteQr } from './RoomInviteQr';
import { RoomShareLink } from './RoomShareLink';
import { resolveRoomShare } from './roomShare';

interface Props {
  roomName: string;
  roomUrl: string;
  /** Empty when there is none. */
  inviteUrl: string;
  joinPolicy: RoomJoinPolicy;
  loading: boolean;
  onRetry(): void;
}

/** A room's link as a QR card and as a text. */
export function RoomShareContent({ roomName, joinPolicy, ...share }: Props) {
  const { t } = useTranslation();
  if (share.loading && joinPolicy !== 'closed') return <LoadState state="loading" />;
  const target = resolveRoomShare(share.roomUrl, share.inviteUrl, joinPolicy);
  if (!target) {
    return (
      <LoadState state="failed" text={t('spaces_manage_load_failed')} onRetry={share.onRetry} />
    );
  }
  const { url, purpose, hintKey } = target;
  return (
    // Another link has been neither saved nor copied.
    <Fragment key={url}>
      <RoomInviteQr value={url} roomName={roomName} purpose={purpose} hint={t(hintKey)} />
      <RoomShareLink url={url} purpose={purpose} roomName={roomName} />
    </Fragment>
  );
}
