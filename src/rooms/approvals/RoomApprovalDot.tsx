import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { useRoomApprovalCount } from '@/rooms/approvals/useRoomApprovalCount';
import { StatusDot } from '@/ui/status/StatusDot';

/** A dot while somebody waits to join the room, or without `roomId` any of the user's rooms. */
export const RoomApprovalDot = ({ roomId }: { roomId?: string }) =>
  useRoomApprovalCount(roomId) > 0 && <ApprovalDot />;

export function ApprovalDot() {
  const { t } = useTranslation();
  return <StatusDot size={8} label={t('spaces_pending_requests')} style={styles.dot} />;
}

const styles = StyleSheet.create({ dot: { marginHorizontal: 4 } });
