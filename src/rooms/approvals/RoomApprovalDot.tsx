import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { useRoomApprovalCount } from '@/rooms/approvals/useRoomApprovalCount';
import { StatusDot } from '@/ui/status/StatusDot';

/**
 * A dot that shows while somebody waits for approval to join the room. Without `roomId`, all rooms
 * that the user owns are included.
 */
export const RoomApprovalDot = ({ roomId }: { roomId?: string }) =>
  useRoomApprovalCount(roomId) > 0 && <ApprovalDot />;

export function ApprovalDot() {
  const { t } = useTranslation();
  return <StatusDot size={8} label={t('spaces_pending_requests')} style={styles.dot} />;
}

const styles = StyleSheet.create({ dot: { marginHorizontal: 4 } });
