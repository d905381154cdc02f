/*
 * Shows a project's sessions as a scrolling list and connects the rows to their actions. Scroll
 * events go to the paging model, which decides whether to load more, and row actions go to the
 * page model, the router or the rename dialog. The actions and the row renderer keep their
 * identity between renders, so that a new `sessions` list doesn't by itself give the rows new
 * props.
 */
import { useNavigation, useRouter } from 'expo-router';
import { useCallback, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type NativeScrollEvent, type NativeSyntheticEvent, View } from 'react-native';
import {
  alertDeletionFailed,
  alertDeletionOffline,
  confirmSessionDeletion,
} from '@/chat/ending/deletionAlerts';
import { RenameSessionModal } from '@/chat/header/RenameSessionModal';
import { useSessionRename } from '@/chat/header/useSessionRename';
import type { Session } from '@/model/session/session';
import {
  MobileHomeSessionItem,
  type SessionRowActions,
} from '@/projects/session-row/MobileHomeSessionItem';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';
import { RecordList } from '@/ui/list/RecordList';
import { metrics } from '@/ui/theme/metrics';
import { useLatest } from '@/ui/useLatest';
import type { ProjectPage } from './projectPage';
import { END_THRESHOLD, type SessionPaging } from './sessionPaging';

interface Props {
  page: ProjectPage;
  paging: SessionPaging;
  sessions: readonly Session[];
}

/**
 * If the list is scrolled no further than this, a new session pushes the rows down. Further below, the
 * visible rows stay in place.
 */
const TOP_ZONE = 32;

const idOf = ({ id }: Session) => id;

export function ProjectSessionList({ page, paging, sessions }: Props) {
  const { t } = useTranslation();
  const router = useRouter();
  const navigation = useNavigation();
  const rename = useSessionRename();
  // A function that returns the latest status. `remove` can thus read it at the moment of use, and
  // a change of network doesn't create new actions.
  const network = useLatest(useNetworkStatus());
  const [isAtTop, setIsAtTop] = useState(true);

  const actions = useMemo<SessionRowActions>(
    () => ({
      open: ({ id }) => router.navigate(sessionHref(id)),
      togglePin: page.togglePin,
      toggleUnread: page.toggleUnread,
      rename: rename.open,
      async remove(session) {
        const { id } = session;
        // Checked before the question, so that nobody confirms a deletion that can't be sent.
        if (network() === 'offline') return alertDeletionOffline(t);
        if (!(await confirmSessionDeletion(t, session, { afterSwipe: true }))) return;
        // Not awaited: `remove` ends once the deletion has begun. The page model hides the row
        // meanwhile and shows it again after a failure, which is reported here.
        page.deleteSession(id).then(
          // With the last session, the page closes too, unless the person has already left it.
          (wasLast) => wasLast && navigation.isFocused() && router.dismissTo('/(main)'),
          (error) => alertDeletionFailed(t, error),
        );
      },
    }),
    [page, rename, router, navigation, network, t],
  );
  // Depends on `actions` alone, because the session arrives with each item.
  const renderRow = useCallback(
    ({ item }: { item: Session }) => (
      <View style={metrics.page.row}>
        <MobileHomeSessionItem session={item} actions={actions} />
      </View>
    ),
    [actions],
  );

  function follow({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>): void {
    // What is left below the visible part is measured in screen heights. With a content height of
    // 3000, an offset of 1800 and a visible height of 800, 400 remain, so the paging model
    // receives 0.5.
    const { contentOffset, contentSize, layoutMeasurement: visible } = nativeEvent;
    setIsAtTop(contentOffset.y <= TOP_ZONE);
    // The list calls `onEndReached` only once until more rows are added, even if loading them has failed.
    // So every scroll is reported as well.
    paging.scroll((contentSize.height - contentOffset.y - visible.height) / visible.height);
  }

  // At the top, keeping the position is switched off, so new sessions come into view. A drag and
  // the momentum after it each count as the start of a gesture, which permits a further request at
  // the end.
  return (
    <>
      <RecordList
        data={sessions}
        keyExtractor={idOf}
        renderItem={renderRow}
        maintainVisibleContentPosition={{ disabled: isAtTop }}
        onScroll={follow}
        onScrollBeginDrag={paging.beginGesture}
        onMomentumScrollBegin={paging.beginGesture}
        onEndReached={paging.reachEnd}
        onEndReachedThreshold={END_THRESHOLD}
        testID="project-sessions"
      />
      <RenameSessionModal rename={rename} />
    </>
  );
}
