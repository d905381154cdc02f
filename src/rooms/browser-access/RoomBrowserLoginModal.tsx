import { useFocusEffect } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { RoomBrowserSession } from '@/model/room/room';
import { confirm } from '@/platform/dialogs';
import { accountPagePorts } from '@/rooms/settings/accountPagePorts';
import { Icon } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';
import { nameFirst } from '@/ui/text/nameFirst';
import { useTheme } from '@/ui/theme/theme';
import { useRelativeTime } from '@/ui/time/useRelativeTime';
import { useSettled } from '@/ui/time/useSettled';
import { useModel, useModelState } from '@/ui/useModel';
import { createBrowserAuthorizations } from './browserAuthorizations';
import { type BrowserSessions, createBrowserSessions } from './browserSessions';

/** The number of browsers signed in to a room as this person, and the model of the sheet below. */
export function useRoomBrowserAccess(roomId: string) {
  const [count, authorizations] = useModel(
    () => createBrowserAuthorizations(roomId, accountPagePorts()),
    [roomId],
    { select: (signedIn) => signedIn.length },
  );
  useFocusEffect(authorizations.focus);
  const [, sessions] = useModel(
    () => createBrowserSessions(roomId, authorizations, accountPagePorts()),
    [roomId, authorizations],
    // Only the open sheet is redrawn when the state of `sessions` changes.
    { select: () => null },
  );
  return { count, sessions };
}

/** The sheet that lists the browsers signed in to a room as this person, and signs them out. */
export function RoomBrowserLoginModal(props: { roomName: string; sessions: BrowserSessions }) {
  const { roomName, sessions } = props;
  const { t } = useTranslation();
  const { colors } = useTheme();
  const { isOpen, rows, loading, error, endingIds } = useModelState(sessions);
  const isEnding = endingIds.length > 0;
  // Signing out takes a browser off the list, and the next one moves to its place. A double tap must not end both.
  const isSettled = useSettled(rows.map(({ id }) => id).join());

  const label = t('spaces_browser_session_revoke_all');
  async function endAll() {
    const isSure = await confirm({
      title: label,
      message: nameFirst(
        roomName,
        t('spaces_browser_session_revoke_all_confirm', { count: rows.length }),
      ),
      confirmLabel: label,
      cancelLabel: t('cancel'),
      destructive: true,
    });
    if (isSure) await sessions.end(rows.map(({ id }) => id));
  }

  return (
    <BottomSheet
      isOpen={isOpen}
      onClose={sessions.close}
      title={t('spaces_browser_session')}
      closeButtonStyle="icon"
      avoidKeyboard={false}
      bodyBackgroundColor={colors.groupedBackground}
    >
      <View style={styles.body} testID="room-browser-sheet">
        <Text step="secondary" tone="secondary">
          {t('spaces_browser_session_summary')}
        </Text>
        {loading && <LoadState compact state="loading" />}
        {rows.map((row) => (
          <BrowserCard
            key={row.id}
            session={row}
            busy={endingIds.includes(row.id)}
            disabled={isEnding || !isSettled}
            onEnd={() => sessions.end([row.id])}
          />
        ))}
        {!loading && !error && rows.length === 0 && (
          <LoadState state="empty" icon="globe-outline" text={t('spaces_browser_session_empty')} />
        )}
        <ErrorLine text={error && t(error)} testID="room-browser-error" />
        {rows.length > 1 && (
          <Section>
            <Row
              destructive
              title={label}
              disabled={isEnding}
              onPress={endAll}
              testID="room-browser-end-all"
            />
          </Section>
        )}
      </View>
    </BottomSheet>
  );
}

/** Empty if the time is invalid. */
const clockTime = (time: string) =>
  Number.isNaN(Date.parse(time))
    ? ''
    : new Date(time).toLocaleString(undefined, {
        month: 'numeric',
        day: 'numeric',
        hour: '2-digit',
        minute: '2-digit',
      });

interface CardProps {
  session: RoomBrowserSession;
  busy: boolean;
  disabled: boolean;
  onEnd(): void;
}

function BrowserCard({ session, onEnd, ...button }: CardProps) {
  const { t } = useTranslation();
  const ago = useRelativeTime();
  const { createdAt, lastSeenAt, expiresAt } = session;
  const client = session.clientLabel || t('spaces_browser_session_unknown_client');
  return (
    <Card testID="room-browser-session">
      <View style={styles.name}>
        <Icon name="globe-outline" size={20} tone="secondary" />
        <Text step="listTitle" numberOfLines={2} style={styles.fill}>
          {client}
        </Text>
      </View>
      <Text step="metadata" tone="secondary">
        {[
          t('spaces_browser_login_started', {
            time: clockTime(createdAt),
            relative: ago(createdAt),
          }),
          t('spaces_browser_session_last_active', { relative: ago(lastSeenAt) }),
          t('spaces_browser_login_auto_logout', { time: clockTime(expiresAt) }),
        ].join('\n')}
      </Text>
      <Button
        {...button}
        pill
        tone="destructive"
        label={t('spaces_browser_session_revoke')}
        accessibilityLabel={t('spaces_browser_session_revoke_client', { client })}
        onPress={onEnd}
        style={styles.end}
      />
    </Card>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12, paddingTop: 16 },
  name: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  fill: { flex: 1 },
  end: { alignSelf: 'flex-end', marginTop: -4, marginRight: -12, marginBottom: -10 },
});
