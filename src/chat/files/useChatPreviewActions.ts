import { router } from 'expo-router';
import { useMemo } from 'react';
import { saveNativeImageToLibrary, writeNativeTempFile } from '@/files/transfer/nativeSave';
import { i18n } from '@/i18n/setup';
import { copyText } from '@/platform/clipboard';
import { alert } from '@/platform/dialogs';
import { openUrl } from '@/platform/openUrl';
import { shareFile } from '@/platform/shareFile';
import { surface } from '@/platform/surface';
import { useLatest } from '@/ui/useLatest';
import { useModel } from '@/ui/useModel';
import {
  type ChatPreviewDevice,
  type ChatPreviewInputs,
  createChatPreviewActions,
} from './chatPreviewActions';
import { createLongScreenshot, type LongScreenshotInputs } from './longScreenshot';

const device: ChatPreviewDevice = {
  t: i18n.t,
  // Not `push`: a double press would open the preview twice.
  navigate: (target) => router.navigate(target),
  saveImage: saveNativeImageToLibrary,
  copyText,
  ...(surface !== 'phone' && {
    openWindow: (url) => void openUrl(url).catch(() => {}),
    selectedText: () => document.getSelection()?.toString(),
  }),
};

const share = async (name: string, bytes: Uint8Array<ArrayBuffer>, mimeType: string) =>
  shareFile({ ...(await writeNativeTempFile(name, bytes)), mimeType });

/** The actions stay the same functions for as long as the screen is mounted. */
export function useChatPreviewActions(inputs: ChatPreviewInputs & LongScreenshotInputs) {
  const latest = useLatest(inputs);
  const actions = useMemo(() => createChatPreviewActions(latest, device), [latest]);
  const [{ busy }, screenshot] = useModel(
    () => createLongScreenshot(latest, { t: i18n.t, alert, share }),
    [latest],
  );
  return { ...actions, screenshotBusy: busy, handleLongScreenshot: screenshot.take };
}
