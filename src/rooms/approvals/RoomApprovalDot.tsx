import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { useRoomApprovalCount } from '@/rooms/approvals/useRoomApprovalCount';
import { StatusDot } from '@/ui/status/StatusDot';

/** Shows while somebody waits to be let into the room, or without `roomId` into any of the user's. */
export const RoomApprovalDot = ({ roomId }: { roomId?: string }) =>
  useRoomApprovalCount(roomId) > 0 && <ApprovalDot />;

export function ApprovalDot() {
  const { t } = useTranslation();
  return <StatusDot size={8} label={t('spaces_pending_requests')} style={styles.dot} />;
}

const styles = StyleSheet.create({ dot: { marginHorizontal: 4 } });
