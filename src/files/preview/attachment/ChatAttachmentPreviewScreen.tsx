import { useFocusEffect } from 'expo-router';
import { useCallback, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { accountChatPorts } from '@/chat/accountChatPorts';
import { createChatSessionContext } from '@/chat/session/chatSessionContext';
import { parseImageGallery } from '@/files/gallery/imageGalleryPaths';
import { PreviewHeader } from '@/files/preview/PreviewHeader';
import { resolvePreviewAttachmentCandidate } from '@/model/message/attachment';
import { useChatStore } from '@/model/stores/chatStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { LoadState } from '@/ui/status/LoadState';
import { useModel } from '@/ui/useModel';
import { ChatImageGalleryScreen } from './ChatImageGalleryScreen';
import { readPreviewRoute } from './previewRoute';
import { SingleAttachmentPreviewScreen } from './SingleAttachmentPreviewScreen';

/** A file, a folder or the pictures of a message, read from the session's machine. */
export function ChatAttachmentPreviewScreen() {
  const route = readPreviewRoute(useRouteParams());
  const { sessionId = '', path, name, mimeType, kind, imagePaths } = route;
  const goBack = useGoBack();
  const { t } = useTranslation();
  const accountId = useAuthStore(({ user }) => user?.id ?? '');
  const [{ session, sessionState, absenceText }, context] = useModel(
    () => createChatSessionContext({ accountId, sessionId }, accountChatPorts.context),
    [accountId, sessionId],
  );
  const machineId = session?.machineId;
  const images = useMemo(() => parseImageGallery(imagePaths, path), [imagePaths, path]);
  // Later changes of the chat's messages are ignored. Otherwise, the file would be loaded again for each new
  // word of an answer.
  const item = useMemo(() => {
    const { messages, sessionId: open } = useChatStore.getState();
    const known = { messages, sessionMatches: open === sessionId };
    return resolvePreviewAttachmentCandidate({ path, name, mimeType, kind, ...known });
  }, [sessionId, path, name, mimeType, kind]);

  useFocusEffect(
    useCallback(() => {
      if (!path) goBack();
    }, [path, goBack]),
  );

  if (!path || !item) return null;
  if (sessionState === 'missing' || sessionState === 'failed') {
    return (
      <Screen header={<PreviewHeader name={item.name} detail={path} onClose={goBack} />}>
        {sessionState === 'missing' ? (
          <LoadState
            state="empty"
            icon="chatbubble-outline"
            title={t('chat_not_found')}
            text={t('chat_not_found_hint')}
          />
        ) : (
          <LoadState state="failed" text={t(absenceText)} onRetry={context.reload} />
        )}
      </Screen>
    );
  }
  if (images.length > 1) {
    return (
      <ChatImageGalleryScreen
        key={`${sessionId} ${path} ${imagePaths}`}
        machineId={machineId}
        images={images}
        selectedPath={path}
      />
    );
  }
  return (
    <SingleAttachmentPreviewScreen
      machineId={machineId}
      item={item}
      line={route.line}
      endLine={route.endLine}
    />
  );
}
