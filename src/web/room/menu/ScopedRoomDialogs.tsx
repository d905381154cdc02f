/*
 * Lays out the guest's menu as one dialog: sharing the room, links to the apps, and the guest's
 * own actions. It keeps no state and loads nothing itself; values and handlers come from the
 * parent, and the sign-out row runs its own request.
 */
import { useTranslation } from 'react-i18next';
import type { RoomJoinPolicy } from '@/model/room/room';
import { RoomShareContent } from '@/rooms/invite/RoomShareContent';
import { Card } from '@/ui/list/Card';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { AppLinks } from '@/web/downloads/AppLinks';
import { WebDialog } from '@/web/frame/WebDialog';
import { RoomBrowserLogoutButton } from './RoomBrowserLogoutButton';

interface Props {
  visible: boolean;
  roomName: string;
  roomUrl: string;
  joinPolicy: RoomJoinPolicy;
  /**
   * Empty while the link loads, and also when the room is closed to new members or the request has
   * failed.
   */
  inviteUrl: string;
  inviteLoading: boolean;
  roomId: string;
  browserLogoutAvailable: boolean;
  /** Leave this out if the guest can't see the scheduled tasks. */
  onOpenSchedules?(): void;
  /**
   * Loads the invitation link again.
   */
  onRetry(): void;
  onLoggedOut(): void;
  onClose(): void;
}

/** The room's menu for a guest. */
export function ScopedRoomDialogs({ visible, roomName, roomId, ...props }: Props) {
  const { t } = useTranslation();
  // Nothing below is mounted while hidden, so the sign-out row loses its state, such as an error,
  // when the menu closes.
  if (!visible) return null;
  // The last section needs at least one of its two rows. The outer condition keeps an empty
  // section from being drawn when neither is available.
  return (
    <WebDialog title={roomName} onClose={props.onClose} testID="room-menu">
      <RoomShareContent
        roomName={roomName}
        roomUrl={props.roomUrl}
        joinPolicy={props.joinPolicy}
        inviteUrl={props.inviteUrl}
        loading={props.inviteLoading}
        onRetry={props.onRetry}
      />
      <Card>
        <AppLinks />
      </Card>
      {(props.onOpenSchedules || props.browserLogoutAvailable) && (
        <Section>
          {props.onOpenSchedules && (
            <Row
              icon="calendar-outline"
              title={t('schedules_title')}
              onPress={props.onOpenSchedules}
              testID="room-schedules"
            />
          )}
          {props.browserLogoutAvailable && (
            <RoomBrowserLogoutButton
              roomId={roomId}
              onLoggedOut={props.onLoggedOut}
              variant="menu"
            />
          )}
        </Section>
      )}
    </WebDialog>
  );
}
