/*
 * Draws one row of the list of rooms, either for the phone or, with `compact`, for the desktop's
 * sidebar. A row combines the room it is given with values from outside: the latest message, the
 * unsent draft and the number of people waiting for approval. It changes nothing itself, but
 * reports presses, pinning and confirmed deletions to its owner. Pending requests have a simpler
 * row, which shares the text steps and most of the layout.
 */
import { useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { RoomJoinRequest, RoomSummary } from '@/model/room/room';
import { formatSessionClockTime } from '@/model/text/clockLabel';
import { visibleName } from '@/model/text/visibleText';
import { alert } from '@/platform/dialogs';
import { ApprovalDot } from '@/rooms/approvals/RoomApprovalDot';
import { useRoomApprovalCount } from '@/rooms/approvals/useRoomApprovalCount';
import { RoomGroupAvatar } from '@/rooms/preview/RoomGroupAvatar';
import { formatAsSessionPreview, formatRoomPreview } from '@/rooms/preview/roomPreview';
import { useRoomPreviewMessage } from '@/rooms/preview/useRoomPreviewMessage';
import { confirmRoomChange, recordDeletionOf } from '@/rooms/roomConfirmations';
import { isRoomReadOnly } from '@/rooms/roomPermissions';
import { getRoomDraftPreview, subscribeRoomDrafts } from '@/storage/documents/roomDrafts';
import type { RoomPreviewResolver } from '@/sync/replica/rooms/findRoomPreview';
import type { useDesktopContextMenu } from '@/ui/desktop/menu/useDesktopContextMenu';
import { Icon } from '@/ui/Icon';
import { SwipeRow } from '@/ui/list/SwipeRow';
import { UnreadCountBadge } from '@/ui/status/CountBadge';
import { Text } from '@/ui/Text';
import { getPinnedSurfaceColor, getPressedSurfaceColor } from '@/ui/theme/rowSurfaces';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useToday } from '@/ui/time/useToday';

interface RoomListRowProps {
  room: RoomSummary;
  accountId: string;
  onPress(): void;
  onTogglePin(): void;
  /** Called after the person has confirmed the deletion. */
  onDelete(): void;
  /** True for the desktop's sidebar. The following props are only for the sidebar. */
  compact?: boolean;
  /** Whether the room is open beside the list. */
  active?: boolean;
  /**
   * Draws a line below the row, but not while the row is active. Phone rows have the line
   * regardless of this.
   */
  compactSeparator?: boolean;
  previewResolver?: RoomPreviewResolver;
  /**
   * Spread onto the row last, so a binding wins over a prop of the same name, such as a hover
   * handler.
   */
  menuBindings?: ReturnType<typeof useDesktopContextMenu>['bindings'];
}

/**
 * The text steps of both layouts. `as const` keeps them as literal types instead of plain strings.
 */
const STEPS = {
  phone: { name: 'body', preview: 'secondary', time: 'metadata' },
  compact: {
    name: 'desktop.sidebarRoomTitle',
    preview: 'desktop.sidebarPreview',
    time: 'desktop.caption',
  },
} as const;

/**
 * The second line shows the draft if there is one, and otherwise the latest message. A long press
 * offers pinning and deletion, and a swipe offers deletion.
 */
export function RoomListRow(props: RoomListRowProps) {
  const { room, accountId, compact = false, active = false } = props;
  const styles = useStyles();
  const { t, i18n } = useTranslation();
  const steps = STEPS[compact ? 'compact' : 'phone'];
  // On the colour of a selected row, secondary text would be hard to read.
  const quiet = active ? 'primary' : 'secondary';
  const background = useRowBackground(props);
  const message = useRoomPreviewMessage(room.id, room.latestMessage, props.previewResolver);
  // The composer of an open room shows the draft beside the list. In a read-only room, the person
  // could not delete the draft. So it is hidden in both cases.
  const hidesDraft = (compact && active) || isRoomReadOnly(room);
  // React compares the snapshots by identity, so `getRoomDraftPreview` has to return the same
  // value while the draft is unchanged. A new object for each call would make the row render
  // without end.
  const typed = useSyncExternalStore(subscribeRoomDrafts, () =>
    getRoomDraftPreview(accountId, room.id, hidesDraft),
  );
  // If the result is empty, the row falls back to the message and also omits the draft's label.
  const draft = formatAsSessionPreview(typed, t);
  // The badge shows 1, however many messages are unread.
  const unreadCount = room.unreadCount ? 1 : 0;
  // Only the owner of an active room looks for applicants. The hook is still called for other
  // rooms, with false, because hooks must run in the same order on each render.
  const canApprove = room.status === 'active' && room.membershipRole === 'owner';
  const hasApplicants = useRoomApprovalCount(room.id, canApprove) > 0;
  // Tells screen readers what the dot, the badge and the draft's label show. Entries that don't
  // apply are filtered out: an unread room with neither applicants nor a draft gets only the word
  // for unread, without stray commas.
  const marks = [
    hasApplicants && t('spaces_pending_requests'),
    unreadCount > 0 && t('agents_unread'),
    draft && t('draft_label'),
  ];
  useToday();

  // Both the swipe and the menu of the long press delete through here, so neither can skip the
  // confirmation.
  const remove = async () => {
    if (await confirmRoomChange(recordDeletionOf(room))) props.onDelete();
  };
  // The same handler pins and unpins. Only the label depends on `pinnedAt`.
  const offerActions = () =>
    alert(room.name, undefined, [
      { text: t(room.pinnedAt ? 'spaces_unpin' : 'spaces_pin'), onPress: props.onTogglePin },
      { text: t('spaces_remove_archived_room'), style: 'destructive', onPress: remove },
      { text: t('cancel'), style: 'cancel' },
    ]);

  return (
    <SwipeRow
      id={room.id}
      accessibilityLabel={visibleName(room.name)}
      accessibilityHint={marks.filter(Boolean).join(', ')}
      aria-current={active || undefined}
      onPress={props.onPress}
      onLongPress={offerActions}
      onDelete={remove}
      deleteLabel={t('spaces_remove_archived_room')}
      style={[styles.row, compact && styles.compactRow]}
      testID={`room-row-${room.id}`}
      {...background}
      {...props.menuBindings}
    >
      <RoomGroupAvatar members={room.avatarMembers ?? []} compact={compact} />
      <View style={styles.lines}>
        <View style={styles.line}>
          <Text step={steps.name} numberOfLines={1} style={styles.name}>
            {visibleName(room.name)}
          </Text>
          {hasApplicants && <ApprovalDot />}
          <UnreadCountBadge count={unreadCount} />
          <Text step={steps.time} tone={active ? 'primary' : 'muted'} style={styles.time}>
            {formatSessionClockTime(room.latestMessage?.createdAt ?? room.updatedAt, i18n.language)}
          </Text>
        </View>
        <Text step={steps.preview} tone={quiet} numberOfLines={1}>
          {draft ? <Text tone="error">[{t('draft_label')}] </Text> : null}
          {draft || formatRoomPreview(message, t)}
        </Text>
      </View>
      {(!compact || (props.compactSeparator && !active)) && (
        <View style={[styles.separator, compact && styles.compactSeparator]} />
      )}
    </SwipeRow>
  );
}

/** The user's own request to join a room, which is not answered yet. */
export function RoomPendingRequestRow(props: { request: RoomJoinRequest; compact?: boolean }) {
  // `accessible` joins the name and the status into one element for screen readers. The row has no
  // actions, unlike the row of a room.
  const { request, compact } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const steps = STEPS[compact ? 'compact' : 'phone'];
  return (
    <View
      accessible
      style={[styles.row, compact && styles.compactRow, compact && styles.compactRequest]}
      testID={`room-request-${request.roomId}`}
    >
      <View style={[styles.clock, compact && styles.compactClock]}>
        <Icon name="time-outline" size={compact ? 18 : 24} tone="brand" />
      </View>
      <View style={styles.lines}>
        <Text step={steps.name} numberOfLines={1} style={styles.name}>
          {visibleName(request.roomName)}
        </Text>
        <Text step={steps.preview} tone="secondary" numberOfLines={1}>
          {t('spaces_pending_request_status')}
        </Text>
      </View>
    </View>
  );
}

/**
 * Returns props that are spread onto the row. A phone row gets no hover handlers, and its
 * background is undefined unless the room is pinned.
 */
function useRowBackground({ room, compact, active }: RoomListRowProps) {
  const { colors, isDark } = useTheme();
  // This must stay above the early return for phones, because hooks may not depend on a condition.
  const [isHovered, setIsHovered] = useState(false);
  const pinned = room.pinnedAt ? getPinnedSurfaceColor(colors, isDark) : undefined;
  if (!compact) {
    return { backgroundColor: pinned, pressedColor: getPressedSurfaceColor(colors, isDark) };
  }
  // In the sidebar, the selection comes before hovering, hovering before the pinned colour, and
  // that before the sidebar's own background. For an active row, `touched` is the selection's
  // colour, so neither hovering nor pressing changes it. A pinned row shows its pinned colour
  // again once the pointer leaves.
  const touched = active ? colors.selectionBackground : colors.surfaceHover;
  return {
    backgroundColor: active || isHovered ? touched : (pinned ?? colors.sidebarBackground),
    pressedColor: touched,
    onHoverIn: () => setIsHovered(true),
    onHoverOut: () => setIsHovered(false),
  };
}

/**
 * The separators start where the text does. On the phone this is 16 of padding + 44 for the
 * picture + 12 of gap = 72, and in the sidebar 10 + 34 + 10 = 54. So a change of padding, gap or
 * picture size also needs a new `left`. In the first line, the name shrinks when space is short,
 * while the time keeps its width and is pushed to the right edge by its automatic margin.
 */
const useStyles = themedStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 13,
  },
  compactRow: { gap: 10, paddingHorizontal: 10, paddingVertical: 7 },
  // The sidebar has this margin around its other rows, but not around requests.
  compactRequest: { marginHorizontal: 8 },
  lines: { flex: 1, gap: 3 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { flexShrink: 1, fontWeight: '500' },
  time: { marginLeft: 'auto', paddingLeft: 8, flexShrink: 0, fontVariant: ['tabular-nums'] },
  clock: {
    width: 44,
    height: 44,
    borderRadius: 8,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.brandLight,
  },
  compactClock: { width: 34, height: 34, borderRadius: 6 },
  separator: {
    position: 'absolute',
    left: 72,
    right: 0,
    bottom: 0,
    height: StyleSheet.hairlineWidth,
    backgroundColor: colors.border,
  },
  compactSeparator: { left: 54 },
}));
