import type { TFunction } from 'i18next';
import { createStore } from 'zustand/vanilla';
import type { ChatWebViewHandle } from '@/chat-page/chatWebViewProps';
import type { SaveFile } from '@/files/transfer/downloadRemoteFile';
import { readable } from '@/model/screen/screenModel';
import { base64ToBytes } from '@/model/text/base64';
import type { Dialogs } from '@/platform/dialogs/types';

export interface LongScreenshotInputs {
  title: string;
  chatWebViewRef: { readonly current: Pick<ChatWebViewHandle, 'captureLongScreenshot'> | null };
  hideSessionDetails(): void;
}

interface Device {
  t: TFunction;
  alert: Dialogs['alert'];
  share: SaveFile<unknown>;
}

function fileNameOf(title: string): string {
  // The title is cut between characters, since half an emoji can't be part of a file's address.
  const start = [...title.replace(/[\\/:*?"<>|]+/g, '-').trim()].slice(0, 48).join('');
  return `${start || 'chat'}-${new Date().toISOString().replace(/[:.]/g, '-')}.png`;
}

/** Makes one picture of the whole conversation and offers it in the share sheet. The chat has no button for it. */
export function createLongScreenshot(
  inputs: () => LongScreenshotInputs,
  { t, alert, share }: Device,
) {
  const store = createStore<{ busy: boolean }>()(() => ({ busy: false }));
  return {
    ...readable(store),

    async handleLongScreenshot(): Promise<void> {
      if (store.getState().busy) return;
      const { title, chatWebViewRef, hideSessionDetails } = inputs();
      hideSessionDetails();
      store.setState({ busy: true });
      try {
        const picture = await chatWebViewRef.current?.captureLongScreenshot();
        if (!picture?.dataUrl) throw new Error('No picture');
        const bytes = base64ToBytes(picture.dataUrl.replace(/^data:image\/png;base64,/, ''));
        await share(fileNameOf(title), bytes, 'image/png');
      } catch {
        alert(t('long_screenshot_failed_title'), t('long_screenshot_failed_message'));
      }
      store.setState({ busy: false });
    },
  };
}
