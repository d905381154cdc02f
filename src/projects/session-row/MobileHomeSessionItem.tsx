/*
 * Draws a session as a swipeable row of two lines: the title with badges and time, then a preview
 * beside a question or a short note. One hook supplies ownership, pin state and the offered
 * actions, another the texts and activity. The row changes no session itself: a press, a swipe or
 * a choice in the long-press dialog calls one of the `actions` that the parent passes in.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { Session } from '@/model/session/session';
import { asksPerson } from '@/model/session/sessionList';
import { alert } from '@/platform/dialogs';
import { Icon } from '@/ui/Icon';
import { SwipeRow } from '@/ui/list/SwipeRow';
import { UnreadCountBadge } from '@/ui/status/CountBadge';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { getPinnedSurfaceColor } from '@/ui/theme/rowSurfaces';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { sessionOwnerName } from './describeSessionRow';
import { useSessionDisplay } from './sessionDisplay';
import { useSessionRow } from './useSessionRow';

/**
 * An offer in the long-press dialog names one of these methods in its `action`, and the row looks
 * the method up by that name. A method renamed here must be renamed in the offers as well.
 */
export interface SessionRowActions {
  open(session: Session): void;
  togglePin(session: Session): void;
  toggleUnread(session: Session): void;
  rename(session: Session): void;
  /**
   * The swipe's delete button calls this, and the row has that button only for the person's own
   * sessions.
   */
  remove(session: Session): void;
}

/**
 * `memo` compares the props by identity, so the parent should pass the same `actions` object at
 * each render. A new object would draw all its rows again. Changes that the hooks report still
 * update the row.
 */
export const MobileHomeSessionItem = memo(SessionRow);

function SessionRow({ session, actions }: { session: Session; actions: SessionRowActions }) {
  const styles = useStyles();
  const { colors, isDark } = useTheme();
  const { t } = useTranslation();
  const { title, isOwn, isReadOnly, isPinned, isExternal, ...row } = useSessionRow(session);
  const { summary, metaLabel, timeStr } = useSessionDisplay(session);
  // False for a row that isn't pinned, which style arrays ignore. The pinned row has a background
  // of its own, and its muted texts get a colour to match.
  const muted = isPinned && styles.mutedOnSurface;
  // Either false or the translated text, so it serves both as a condition and as the content of
  // the second line.
  const question = asksPerson(session) && t('approval_pending_title');
  // A session that waits for an answer doesn't count as working, even if its summary asks for the
  // pulse.
  const isWorking = summary.showPulse && !question;
  // Working goes before sending. With a pulse, no question and a message being sent, the row is
  // announced as working. With a question and nothing being sent, this is undefined and the row
  // isn't busy.
  const doing = isWorking ? t('working') : summary.isSending ? t('msg_sending') : undefined;

  const offerActions = () =>
    alert(title, undefined, [
      ...row.offers.map(({ action, label }) => ({
        text: label,
        // The session is the one from the render in which the dialog was opened, so later changes
        // to it don't reach the action.
        onPress: () => actions[action](session),
      })),
      { text: t('cancel'), style: 'cancel' },
    ]);

  // An empty summary is drawn as a non-breaking space, so the second line keeps its height and
  // rows don't differ. The draft and sending labels stand before the summary text inside the same
  // one-line text, so a long preview is cut off at its end and the labels stay visible.
  return (
    <SwipeRow
      id={session.id}
      onPress={() => actions.open(session)}
      onLongPress={offerActions}
      onDelete={isOwn ? () => actions.remove(session) : undefined}
      deleteLabel={t('delete_session')}
      deleteWidth={72}
      backgroundColor={isPinned ? getPinnedSurfaceColor(colors, isDark) : undefined}
      aria-busy={!!doing}
      aria-valuetext={doing}
      style={styles.row}
      testID={`session-row-${session.id}`}
    >
      {isExternal && <View style={styles.rail} />}
      <View style={styles.line}>
        <Text
          step="listTitle"
          tone={summary.useActiveColor ? 'brand' : 'primary'}
          numberOfLines={1}
          style={styles.title}
        >
          {title}
        </Text>
        {isExternal && (
          <View style={styles.channel}>
            <Icon name="chatbubble" size={10} tone="onColor" />
          </View>
        )}
        {isReadOnly && (
          <Text tone="brand" style={styles.readOnly}>
            {t('session_readonly_badge')}
          </Text>
        )}
        <UnreadCountBadge count={row.unreadCount} />
        <Text step="metadata" tone="muted" style={[styles.time, muted]}>
          {timeStr}
        </Text>
      </View>
      <View style={styles.line}>
        <Text
          step="secondary"
          tone="muted"
          numberOfLines={1}
          style={[styles.preview, summary.useActiveColor ? styles.active : muted]}
        >
          {summary.isDraft && <Text tone="error">[{t('draft_label')}] </Text>}
          {summary.isSending && <Text tone="brand">[{t('msg_sending')}] </Text>}
          {summary.text || '\u00a0'}
        </Text>
        {/* A draft on the left takes the place of the question, which is then shown here. */}
        {question && summary.text !== question ? (
          <Text step="metadata" tone="brand" numberOfLines={1} style={styles.meta}>
            {question}
          </Text>
        ) : (
          <Text step="metadata" tone="muted" numberOfLines={1} style={[styles.meta, muted]}>
            {isReadOnly
              ? t('session_maintained_by', {
                  name: sessionOwnerName(session) || t('organization_member_unnamed'),
                })
              : metaLabel}
          </Text>
        )}
      </View>
      <View style={styles.separator} />
    </SwipeRow>
  );
}

/**
 * On the first line only the title shrinks among the title, the read-only badge and the time, so a
 * long title is cut short while the others stay whole. On the second, the right-hand text takes at
 * most 48% and the preview fills the rest. The rail overrides `right` from `absoluteFill`, because
 * its width of 3 should count from the left edge.
 */
const useStyles = themedStyles((colors) => ({
  row: { gap: 5, paddingHorizontal: 16, paddingVertical: 14 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  title: { flexShrink: 1, fontWeight: '500' },
  time: { marginLeft: 'auto', paddingLeft: 6, flexShrink: 0, fontVariant: ['tabular-nums'] },
  preview: { flex: 1 },
  meta: { maxWidth: '48%', paddingLeft: 6, textAlign: 'right' },
  active: { color: colors.brandMuted },
  mutedOnSurface: { color: colors.textMutedOnSurface },
  rail: {
    ...StyleSheet.absoluteFill,
    right: 'auto',
    width: 3,
    backgroundColor: fixedColors.externalChannel,
  },
  channel: {
    width: 18,
    height: 18,
    borderRadius: 9,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: fixedColors.externalChannel,
  },
  readOnly: {
    flexShrink: 0,
    paddingHorizontal: 6,
    borderRadius: 6,
    overflow: 'hidden',
    fontSize: 11,
    lineHeight: 18,
    fontWeight: '600',
    backgroundColor: colors.brandLight,
  },
  separator: {
    position: 'absolute',
    left: 16,
    right: 0,
    bottom: 0,
    height: StyleSheet.hairlineWidth,
    backgroundColor: colors.border,
  },
}));
