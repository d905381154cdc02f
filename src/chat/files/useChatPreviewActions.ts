import { router, useNavigation } from 'expo-router';
import { useMemo } from 'react';
import type { Chat } from '@/chat/chat';
import { saveNativeImageToLibrary, writeNativeTempFile } from '@/files/transfer/saveToDevice';
import { i18n } from '@/i18n/setup';
import { copyText } from '@/platform/clipboard';
import { alert } from '@/platform/dialogs';
import { openUrl } from '@/platform/openUrl';
import { shareFile } from '@/platform/shareFile';
import { surface } from '@/platform/surface';
import { findPressedFile } from '@/sync/previews/machineFiles';
import { useLatest } from '@/ui/useLatest';
import {
  type ChatPreviewDevice,
  type ChatPreviewInputs,
  createChatPreviewActions,
} from './chatPreviewActions';
import { createLongScreenshot, type LongScreenshotInputs } from './longScreenshot';

const device: ChatPreviewDevice = {
  t: i18n.t,
  // With `push`, a double press would open the preview twice.
  navigate: (target) => router.navigate(target),
  saveImage: saveNativeImageToLibrary,
  findFile: findPressedFile,
  copyText,
  ...(surface !== 'phone' && {
    openWindow: (url) => void openUrl(url).catch(() => {}),
  }),
};

const share = async (name: string, bytes: Uint8Array<ArrayBuffer>, mimeType: string) =>
  shareFile({ ...(await writeNativeTempFile(name, bytes)), mimeType });

type View = Pick<ChatPreviewInputs, 'showToast' | 'onOpenSidePreview' | 'selectedText'> &
  Pick<LongScreenshotInputs, 'chatWebViewRef'>;

/**
 * The actions read the chat only when they are called. So a new message does not redraw the component
 * that uses them.
 */
export function useChatPreviewActions(chat: Chat, view: View) {
  const latestView = useLatest(view);
  const navigation = useNavigation();
  return useMemo(() => {
    const inputs = () => ({
      ...chat.getState(),
      ...latestView(),
      sessionId: chat.session.sessionId,
      send: chat.session.send,
      isInFront: () => navigation.isFocused(),
      hydratedMessages: chat.transcript.getState().messages,
      hideSessionDetails: chat.sessionActions.closeDetails,
    });
    return {
      ...createChatPreviewActions(inputs, device),
      longScreenshot: createLongScreenshot(inputs, { t: i18n.t, alert, share }),
    };
  }, [chat, latestView, navigation]);
}
