/*
 * Shows the text that goes with a room's link and passes it to the share sheet or the clipboard.
 * Both buttons send the same `value` through `handOver`, which turns the outcome into the
 * checkmark or the error line. The link to the room is first offered to `followRoomLink`, so that
 * it can open inside the app.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { copyText } from '@/platform/clipboard';
import { shareText } from '@/platform/shareText';
import { followRoomLink } from '@/rooms/followRoomLink';
import { ROOM_INVITE_INSTALL_URL } from '@/service/settings';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Card } from '@/ui/list/Card';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { TextLink } from '@/ui/text/TextLink';
import { RoomLinkSectionHeader } from './RoomLinkSectionHeader';
import { roomShareCopyValue, roomShareText, type SharePurpose } from './roomShare';

interface Props {
  url: string;
  purpose: SharePurpose;
  roomName?: string;
}

/** The invitation text with a room's link, to be copied or shared. */
export function RoomShareLink({ url, purpose, roomName = '' }: Props) {
  const { t } = useTranslation();
  // Nothing in this component sets it back to false. It lasts until the component is mounted anew.
  const [copied, setCopied] = useState(false);
  const [failed, setFailed] = useState(false);
  // Kept in parts, because the page shows the two links as separate elements.
  const text = roomShareText(t, { url, purpose, roomName });
  // The page below repeats the order, line breaks and wide colons of this value. Change both
  // together, or people copy something other than what they see.
  const value = roomShareCopyValue(text);

  /** Shows the result of sharing or copying. Without a share sheet, "share" copies the text. */
  async function handOver(handing: Promise<string>) {
    // A rejection becomes an outcome like the others, so a failed copy or share ends in the error
    // line and not in an unhandled rejection.
    const outcome = await handing.catch(() => 'failed');
    // Each attempt sets this anew, so a later success removes the error of an earlier one.
    setFailed(outcome === 'failed');
    if (outcome === 'copied') setCopied(true);
  }

  return (
    <Card>
      <RoomLinkSectionHeader
        title={t(purpose === 'invite' ? 'spaces_invites_title' : 'spaces_group_link')}
      >
        <HeaderIconButton
          icon="share-outline"
          iconSize={22}
          label={t('share')}
          onPress={() => handOver(shareText(value, roomName))}
        />
        <HeaderIconButton
          icon={copied ? 'checkmark' : 'copy-outline'}
          iconSize={22}
          label={t(copied ? 'link_copied' : 'spaces_invite_copy')}
          onPress={() => handOver(copyText(value).then(() => 'copied'))}
          testID="room-invite-copy"
        />
      </RoomLinkSectionHeader>
      <Text selectable step="secondary" tone="secondary" testID="room-invite-text">
        {`${text.title}\n${text.instruction}\n${text.urlLabel}：`}
        <TextLink url={url} label={url} follow={followRoomLink} testID="room-invite-url" />
        {`\n${text.installLabel}：`}
        <TextLink url={ROOM_INVITE_INSTALL_URL} label={ROOM_INVITE_INSTALL_URL} />
      </Text>
      <ErrorLine text={failed ? t('spaces_share_copy_failed') : null} />
    </Card>
  );
}
