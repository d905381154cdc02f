import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { surface } from '@/platform/surface';
import { useAuthStore } from '@/service/sign-in/authStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import type { DocumentEntry } from '@/storage/documents/accountDocument';
import { type ScheduleDraft, scheduleDraftOf } from '@/storage/documents/scheduleDrafts';
import { useAppConnectivityStatus } from '@/sync/relay/status/useAppConnectivityStatus';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { confirmDiscard } from '@/ui/status/confirmDiscard';
import { LiveText } from '@/ui/status/LiveText';
import { LoadState } from '@/ui/status/LoadState';
import { Spinner } from '@/ui/status/Spinner';
import { tell } from '@/ui/status/tell';
import { Text } from '@/ui/Text';
import { metrics } from '@/ui/theme/metrics';
import { useTheme } from '@/ui/theme/theme';
import { useLatest } from '@/ui/useLatest';
import { useModel } from '@/ui/useModel';
import { ScheduleRow } from './ScheduleRow';
import { ScheduleSheet } from './ScheduleSheet';
import { type ScheduleScope, scheduleClient } from './scheduleClient';
import {
  createScheduleList,
  isEmptyList,
  type ScheduleList,
  type ScheduleListState,
} from './scheduleList';

/** A guest's page stores no unsent text, because other people may use the same browser. */
const NOT_STORED: DocumentEntry<ScheduleDraft> = {
  get: () => undefined,
  save() {},
  remove() {},
};

interface ConversationSchedulesProps extends ScheduleScope {
  /** The names of agents by identity id. A room's tasks show the agent's name. */
  agentNames?: Readonly<Record<string, string>>;
  showHeading?: boolean;
  /**
   * True inside another card. The tasks then have no background of their own, and one row shows
   * that they are loading or have failed to load.
   */
  embedded?: boolean;
  /** Shown if there are no tasks. */
  emptyText?: string;
  /** Called when there are no tasks, or when the last one has disappeared. */
  onEmpty?(): void;
}

/** The scheduled tasks of a session or a room. Without `emptyText`, nothing is drawn if there are none. */
export function ConversationSchedules(props: ConversationSchedulesProps) {
  const { sessionId, roomId, onEmpty } = props;
  const userId = useAuthStore((auth) => auth.user?.id ?? '');
  const [state, list] = useModel(() => {
    const isSignedIn = whileSameAccount();
    return createScheduleList(
      { sessionId, roomId },
      {
        client: scheduleClient,
        draftOf: (taskId) => (surface === 'browser' ? NOT_STORED : scheduleDraftOf(userId, taskId)),
        confirmDiscard,
        tellFailure: (failure) => isSignedIn() && tell(failure, 'schedules_title'),
      },
    );
  }, [sessionId, roomId, userId]);
  const connectivity = useAppConnectivityStatus();
  useEffect(() => {
    if (connectivity === 'connected' && list.getState().failure) void list.reload();
  }, [connectivity, list]);
  const isEmpty = isEmptyList(state);
  const tellEmpty = useLatest(onEmpty);
  useEffect(() => {
    if (isEmpty) tellEmpty()?.();
  }, [isEmpty, tellEmpty]);
  return (
    <>
      <TaskSection {...props} state={state} list={list} />
      <ScheduleSheet state={state} list={list} />
    </>
  );
}

interface SectionProps extends ConversationSchedulesProps {
  state: ScheduleListState;
  list: ScheduleList;
}

function TaskSection(props: SectionProps) {
  const { state, list, roomId, agentNames, showHeading = true, embedded, emptyText } = props;
  const { t } = useTranslation();
  const { colors } = useTheme();
  const { tasks, loading, failure, changing } = state;
  const isUnsettled = loading || !!failure;
  if (!isUnsettled && tasks.length === 0) {
    return emptyText ? <LoadState state="empty" icon="time-outline" text={emptyText} /> : null;
  }
  const divided = embedded && [styles.divided, { borderColor: colors.border }];
  if (isUnsettled && embedded) {
    return (
      <View style={divided}>
        <Status {...props} title={t('schedules_title')} />
      </View>
    );
  }

  const Ground = embedded ? View : Card;
  return (
    // On Android, rows can be swiped only inside a gesture root. The app's own root does not
    // contain modals, so the rows in a modal need this one.
    <GestureHandlerRootView style={[styles.section, divided]} testID="schedules">
      {showHeading && (
        <Text
          role="heading"
          step={metrics.section.title}
          tone="secondary"
          style={embedded ? styles.embeddedHeading : styles.heading}
        >
          {t('schedules_title')}
        </Text>
      )}
      <Ground style={styles.ground}>
        {isUnsettled && <Status {...props} />}
        {tasks.map((task, index) => (
          <ScheduleRow
            key={task.id}
            task={task}
            list={list}
            agentName={roomId && task.agentIdentityId && agentNames?.[task.agentIdentityId]}
            disabled={!!changing || loading || !!state.open}
            busy={changing?.taskId === task.id}
            divided={index > 0 || isUnsettled}
            backgroundColor={embedded ? colors.bg : colors[metrics.card.ground]}
          />
        ))}
      </Ground>
    </GestureHandlerRootView>
  );
}

/** Shows that the tasks are loading or could not be loaded. */
function Status({ state, list, title }: SectionProps & { title?: string }) {
  const { t } = useTranslation();
  const { loading, failure, changing } = state;
  return (
    <View style={styles.status}>
      {(title || failure) && (
        <View style={styles.words}>
          {title ? <Text>{title}</Text> : null}
          {failure && (
            <LiveText role="alert" step="secondary" tone="secondary">
              {t(failure)}
            </LiveText>
          )}
        </View>
      )}
      {loading ? (
        <Spinner />
      ) : (
        <Button
          pill
          tone="secondary"
          label={t('retry')}
          disabled={!!changing}
          onPress={list.reload}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: 8 },
  heading: { paddingHorizontal: metrics.section.inset },
  divided: { borderTopWidth: 1 },
  embeddedHeading: { paddingTop: 10, paddingHorizontal: metrics.row.inset },
  ground: { gap: 0, padding: 0, overflow: 'hidden' },
  status: {
    minHeight: metrics.row.minHeight,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    paddingHorizontal: metrics.row.inset,
    paddingVertical: metrics.row.paddingVertical,
  },
  words: { flex: 1, gap: 2 },
});
