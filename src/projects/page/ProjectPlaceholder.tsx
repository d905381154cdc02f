/*
 * Maps the state of a project's session page to the message that stands for it, with the one
 * action that fits: retry, go back or start a chat. The surface picks the branch, and for failures
 * the network status and `compact` pick the texts. It decides nothing about loading itself and
 * hands retry and new chat to its callbacks.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet } from 'react-native';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';
import { RecordGone } from '@/ui/frame/RecordGone';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';
import type { ProjectSessionPageSurfaceState } from './sessionPaging';

interface Props {
  surface: ProjectSessionPageSurfaceState;
  /** The name of the project's machine, if it has to come online before the sessions can be loaded. */
  offlineMachine: string | null;
  /** Takes less height, because stored sessions are listed below. */
  compact?: boolean;
  onRetry(): void;
  onNewChat(): void;
}

/**
 * First by cause, then by whether stored sessions are listed below. An offline device with
 * `compact` set gets `offline.cached`, and a failed load with nothing to list gets `error.full`.
 */
const FAILURES = {
  offline: {
    full: { title: 'project_sessions_offline_title', text: 'project_sessions_offline_body' },
    cached: {
      title: 'project_sessions_cached_offline_title',
      text: 'project_sessions_cached_offline_body',
    },
  },
  error: {
    full: {
      title: 'project_sessions_load_failed_title',
      text: 'project_sessions_load_failed_body',
    },
    cached: {
      title: 'project_sessions_load_failed_title',
      text: 'project_sessions_cached_load_failed_body',
    },
  },
} as const;

/** Shown in place of a project's sessions, or above them while the list may be out of date. */
export function ProjectPlaceholder(props: Props) {
  const { surface, offlineMachine, compact, onRetry } = props;
  const { t } = useTranslation();
  const goBack = useGoBack();
  // Shared by the two states that a retry is not offered for, 'forbidden' and 'gone'.
  const back = (
    <Button pill tone="secondary" label={t('back')} onPress={goBack} testID="project-leave" />
  );
  // Follows the surface, so 'gone' gives "project-gone". The message about an offline machine does
  // not carry it.
  const testID = `project-${surface}`;
  // Only a device without a network counts as offline. If just the service is out of reach, the texts
  // say that loading failed.
  const isOffline = useNetworkStatus() === 'offline';
  // Chosen before the switch, though just the failure branch reads it.
  const failure = FAILURES[isOffline ? 'offline' : 'error'][compact ? 'cached' : 'full'];

  switch (surface) {
    case 'ready':
      return null;
    case 'pending':
      // A named machine means that waiting depends on it, so its name replaces the loading
      // message.
      return offlineMachine ? (
        <LoadState
          state="offline"
          text={t('machine_not_online_named', { machine: offlineMachine })}
        />
      ) : (
        <LoadState state="loading" text={t('project_sessions_pending')} testID={testID} />
      );
    // Both surfaces look the same here. The current network status sets icon and texts, not the
    // surface: if the device has a network again while the surface is still 'offline', the texts
    // for a failed load appear.
    case 'offline':
    case 'error':
      return (
        <LoadState
          compact={compact}
          onRetry={onRetry}
          testID={testID}
          state={isOffline ? 'offline' : 'failed'}
          title={t(failure.title)}
          text={t(failure.text)}
          style={compact && styles.aboveList}
          retryTestID="project-retry"
        />
      );
    case 'forbidden':
      return (
        <LoadState
          state="forbidden"
          title={t('project_sessions_permission_title')}
          text={t('project_sessions_permission_body')}
          testID={testID}
        >
          {back}
        </LoadState>
      );
    case 'gone':
      return (
        <LoadState
          state="empty"
          icon="folder-outline"
          title={t('project_not_found')}
          text={t('chat_not_found_hint')}
          testID={testID}
        >
          <RecordGone />
          {back}
        </LoadState>
      );
    // The project exists but has no sessions, so the way on is a first chat and not a retry.
    case 'empty':
      return (
        <LoadState
          state="empty"
          icon="chatbubbles-outline"
          title={t('project_sessions_empty_title')}
          text={t('project_sessions_empty_body')}
          testID={testID}
        >
          <Button
            pill
            icon="add"
            label={t('start_new_chat')}
            onPress={props.onNewChat}
            testID="project-first-chat"
          />
        </LoadState>
      );
  }
}

const styles = StyleSheet.create({ aboveList: { margin: 16 } });
