/*
 * Turns a route's parameters into a page with a file or folder of a session. The parameters are
 * validated first, and the session is loaded through a chat session context. The file workspace
 * appears once the request is valid and the session has both a machine and a folder. Until then
 * the page shows a spinner, or a reason with a way back.
 */
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { createChatSessionContext } from '@/chat/session/chatSessionContext';
import { desktopChatPorts } from '@/desktop/chat/desktopChatPorts';
import { DesktopChatFileWorkspace } from '@/desktop/chat/files/DesktopChatFileWorkspace';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { useAuthStore } from '@/service/sign-in/authStore';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { useGoBack } from '@/ui/frame/useGoBack';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { Spinner } from '@/ui/status/Spinner';
import { useReloadOnline } from '@/ui/status/useReloadOnline';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel } from '@/ui/useModel';
import { readPreviewRequest, readSessionId } from './attachmentPreviewRoute';

/** A file or folder of a session, on its own page. When the page closes, the chat opens. */
export function DesktopAttachmentPreviewScreen() {
  const styles = useStyles();
  const { t } = useTranslation();
  const { path, name, kind, line, endLine, ...route } = useRouteParams();
  const sessionId = readSessionId(route.sessionId);
  // The fields are listed one by one, so the request stays the same object until one of their
  // values changes.
  const request = useMemo(
    () => readPreviewRequest({ path, name, kind, line, endLine }),
    [path, name, kind, line, endLine],
  );
  const accountId = useAuthStore(({ user }) => user?.id ?? '');
  // Hooks cannot be skipped, so an invalid session id still creates a context, with an empty id.
  // The render below then shows an error.
  const [{ session, sessionState, absenceText }, context] = useModel(
    () =>
      createChatSessionContext({ accountId, sessionId: sessionId ?? '' }, desktopChatPorts.context),
    [accountId, sessionId],
  );
  // Passes a reload only in the failed state, so no other state is loaded again from here.
  useReloadOnline(sessionState === 'failed' ? context.reload : undefined);
  // Why no file is shown. "error" stands for an invalid route, or for a session without a folder.
  const reasons = {
    missing: 'chat_not_found',
    failed: absenceText,
    loading: 'error',
    ready: 'error',
  } as const;
  const hasFiles = !!request && !!session?.machineId && !!session.workDir;
  // Leads to the chat only if its files can be shown, and otherwise to the main screen.
  const close = useGoBack(session && hasFiles ? sessionHref(session.id) : '/(main)');

  if (session && hasFiles) {
    return (
      <View style={styles.page} testID="desktop-attachment-preview">
        <DesktopChatFileWorkspace
          machineId={session.machineId}
          sessionId={session.id}
          workDir={session.workDir}
          previewRequest={request}
          onClose={close}
        />
      </View>
    );
  }
  // The spinner needs a valid route. With an invalid path, a session that is still loading shows
  // "error" at once, since waiting could not help. Only a failed load offers a retry.
  return (
    <View style={[styles.page, styles.note]}>
      {sessionId && request && sessionState === 'loading' ? (
        <Spinner />
      ) : (
        <>
          <Text role="alert" step="desktop.body" tone="secondary" centred>
            {t(reasons[sessionState])}
          </Text>
          {sessionState === 'failed' && (
            <DesktopMachineAction label={t('retry')} onPress={context.reload} />
          )}
          <DesktopMachineAction
            label={t('back')}
            onPress={close}
            testID="desktop-attachment-preview-back"
          />
        </>
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.bg },
  note: { alignItems: 'center', justifyContent: 'center', gap: 8, padding: 24 },
}));
