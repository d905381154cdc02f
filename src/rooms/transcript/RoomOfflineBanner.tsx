/*
 * Shows a warning that the network is away, with another wording if this room has a draft. The
 * draft is read from the store through a subscription, so the wording changes while the banner is
 * visible.
 */
import { useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { roomsWithDraft, subscribeRoomDrafts } from '@/storage/documents/roomDrafts';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { tint } from '@/ui/theme/tones';

interface Props {
  accountId: string;
  roomId: string;
}

export function RoomOfflineBanner({ accountId, roomId }: Props) {
  const { t } = useTranslation();
  // React compares snapshots by identity. Reducing the list of rooms to a boolean keeps the
  // snapshot equal even if the store builds a new list for each call, and drafts in other rooms
  // cause no new render.
  const hasDraft = useSyncExternalStore(subscribeRoomDrafts, () =>
    roomsWithDraft(accountId).includes(roomId),
  );
  const styles = useStyles();
  return (
    <View role="alert" style={styles.banner} testID="room-offline-banner">
      <Icon name="cloud-offline-outline" size={16} tone="warning" />
      <Text step="metadata" tone="warning" style={styles.text}>
        {t(hasDraft ? 'spaces_offline_draft_notice' : 'network_offline')}
      </Text>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    paddingHorizontal: 16,
    paddingVertical: 8,
    backgroundColor: tint(colors.warning),
  },
  text: { flexShrink: 1 },
}));
