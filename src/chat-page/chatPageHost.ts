import { createStore } from 'zustand/vanilla';
import {
  type ChatWebViewCommand,
  type ChatWebViewEvent,
  type ChatWebViewInitialScroll,
  NEAR_BOTTOM_PX,
  type PageMetric,
} from '@/chat-page/channel';
import { isBridgeSafePreviewUrl } from '@/chat-page/chatMsgToWeb';
import type {
  AttachmentPreviewRequest,
  ChatScrollOffsets,
  ChatWebViewHandle,
  ChatWebViewProps,
} from '@/chat-page/chatWebViewProps';
import { conversationCommands, type ShownConversation } from '@/chat-page/conversationCommands';
import { startPresentationAckRetry } from '@/chat-page/presentationAckRetry';
import { readPageEvent } from '@/chat-page/readPageEvent';
import { createCaptureBrandQrSvg, getCaptureBrandHref } from '@/chat-page/screenshot/captureBrand';
import { CAPTURE_BRAND_LOGO_DATA_URL } from '@/chat-page/screenshot/captureBrandLogo';
import { createScreenshotRequests } from '@/chat-page/screenshot/screenshotRequests';
import { parseWorkerSessionUrl, SESSION_URL_PREFIX } from '@/chat-page/workerSessionLinks';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import { copyText } from '@/platform/clipboard';
import { openUrl } from '@/platform/openUrl';
import type { WebFrameHandle } from '@/platform/webFrame/types';
import { getServerUrl } from '@/service/http/serverAddress';
import { previewSizes } from '@/sync/previews/previewSizes';
import { repeatButtonPress, repeatKeyPress } from '@/ui/input/framePresses';
import { tell } from '@/ui/status/tell';

export interface ChatPageInputs extends ChatWebViewProps {
  fontCss: string;
  /** False while the app is in the background, where nobody reads. */
  visible: boolean;
  /** The ids of all workers that wait for the person. */
  waitingWorkers: readonly string[];
}

/** After this time, the screen offers to try again. An old phone may need ten seconds to start a page. */
const LONGEST_START_MS = 20_000;

/**
 * The app's end of the channel. Sends changes of the screen's inputs to the page, and calls the screen
 * for the page's events.
 *
 *   loading ──"ready"──▶ ready ──"init"──▶ showing
 *      ▲                   ▲──list emptied────┤
 *      └───────new document, or page lost─────┘
 */
export class ChatPageHost implements ChatWebViewHandle {
  private ready = false;
  private shown: ShownConversation | null = null;
  /** The reader's place, as the page has reported it last. */
  private reported: ChatScrollOffsets | null = null;
  /** Where the reader was when the last page was lost. The next page opens there. */
  private resumeAt: ChatScrollOffsets | null = null;
  private stopAcknowledging?: () => void;
  private metrics: Record<string, PageMetric> = {};
  private selection = '';
  private startTimer?: ReturnType<typeof setTimeout>;
  /** Whether the page is not ready after a long time. It may still get ready. */
  readonly isOverdue = createStore(() => false);
  private readonly screenshots = createScreenshotRequests();

  constructor(
    private readonly frame: () => WebFrameHandle | null,
    private inputs: ChatPageInputs,
  ) {}

  update(inputs: ChatPageInputs): void {
    const before = this.inputs;
    this.inputs = inputs;
    if (this.ready) this.sendChanges((name) => inputs[name] !== before[name]);
    // A page can't load while the app is in the background, so it now gets the whole start time again.
    else if (inputs.visible && !before.visible) this.awaitNewPage();
  }

  /**
   * Call this when the page is gone. Nothing is sent until the next page is ready. The next page gets the
   * same messages and opens at the reader's place.
   */
  pageLost = (): void => {
    this.forgetPage();
    // A page that is lost again while it starts gets no extra time, so a running timer stays.
    this.startTimer ??= setTimeout(
      () => this.inputs.visible && this.pageFailed(),
      LONGEST_START_MS,
    );
  };

  awaitNewPage = (): void => {
    this.endWaiting();
    this.pageLost();
  };

  pageFailed = (): void => {
    if (!this.ready) this.isOverdue.setState(true);
  };

  private endWaiting(): void {
    clearTimeout(this.startTimer);
    this.startTimer = undefined;
    this.isOverdue.setState(false);
  }

  private forgetPage(): void {
    this.ready = false;
    this.shown = null;
    this.resumeAt = this.reported;
    this.metrics = {};
    this.selection = '';
    this.stopAcknowledging?.();
  }

  close(): void {
    this.forgetPage();
    this.endWaiting();
    this.screenshots.failAll('unmounted');
  }

  receive = (text: string): void => {
    const event = readPageEvent(text);
    if (event) this.handle(event);
  };

  selectedText = () => this.selection;

  viewportChanged = () => this.post({ type: 'viewportChanged' });

  scrollToBottom = () => {
    // Remember the new place now. The page reports it only later, and the conversation may be opened again
    // before that.
    this.reported &&= { ...this.reported, distanceFromBottom: 0 };
    this.post({ type: 'scrollToBottom' });
  };

  scrollToTop = () => this.post({ type: 'scrollToTop', animated: true });

  scrollToMessage = (messageId: string) => {
    if (messageId.trim()) this.post({ type: 'scrollToMessage', messageId, animated: true });
  };

  captureLongScreenshot = () =>
    this.screenshots.ask((requestId) => {
      const brandUrl = getServerUrl();
      this.post({
        type: 'captureLongScreenshot',
        requestId,
        brandUrl,
        brandLogoDataUrl: CAPTURE_BRAND_LOGO_DATA_URL,
        brandQrSvg: createCaptureBrandQrSvg(getCaptureBrandHref(brandUrl)),
      });
    });

  private post(command: ChatWebViewCommand): void {
    if (this.ready) this.frame()?.post(JSON.stringify(command));
  }

  /**
   * Sends the inputs that have changed. The messages come before the request to confirm that they were
   * drawn.
   */
  private sendChanges(changed: (name: keyof ChatPageInputs) => boolean): void {
    const { inputs } = this;
    const theme = { isDark: inputs.isDark, colors: inputs.colors };

    if (changed('fontCss')) this.frame()?.inject(fontScript(inputs.fontCss));
    if (changed('scrollCommand') && inputs.scrollCommand) {
      if (inputs.scrollCommand.action === 'bottom') this.scrollToBottom();
      else this.scrollToTop();
    }

    if (changed('waitingWorkers')) {
      this.post({ type: 'setWaitingWorkers', workerIds: inputs.waitingWorkers });
    }

    const openingScroll = openingPlace(this.resumeAt ?? inputs.initialScrollPosition);
    const { commands, shown } = conversationCommands(this.shown, {
      ...inputs,
      theme,
      openingScroll,
      readingScroll: this.reported ? openingPlace(this.reported) : openingScroll,
    });
    this.shown = shown;
    if (shown) this.resumeAt = null;
    for (const command of commands) this.post(command);

    if ((['messages', 'isLoading', 'presentationToken', 'visible'] as const).some(changed)) {
      this.acknowledge();
    }
    if (changed('userName') || changed('agentName')) {
      const { userName: user = '', agentName: agent = '' } = inputs;
      this.post({ type: 'setSpeakers', user, agent });
    }
    if (shown && (changed('isDark') || changed('colors'))) this.post({ type: 'setTheme', theme });
  }

  private acknowledge(): void {
    const { presentationToken, visible } = this.inputs;
    this.stopAcknowledging?.();
    if (!this.shown || !presentationToken || !visible) return;
    this.stopAcknowledging = startPresentationAckRetry(presentationToken, () =>
      this.post({ type: 'ackPresentation', presentationToken }),
    );
  }

  private handle(event: ChatWebViewEvent): unknown {
    const { inputs } = this;
    switch (event.type) {
      case 'ready':
        this.forgetPage();
        this.endWaiting();
        this.ready = true;
        return this.sendChanges(() => true);
      case 'messagesPresented':
        return inputs.onMessagesPresented?.(event.presentationToken);
      case 'linkPress':
        return this.openLink(event.url);
      case 'resourcePress':
        return inputs.onResourcePress?.(event.path, event.imagePaths);
      case 'imageLongPress':
        return inputs.onImageLongPress?.(event.path);
      case 'resend':
        return inputs.onResend?.(event.messageId);
      case 'editQueued':
        return inputs.onEditQueued?.(event.queueMessageId);
      case 'deleteQueued':
        return inputs.onDeleteQueued?.(event.queueMessageId);
      case 'copyCode':
        return copy(event.code);
      case 'copyMessage':
        return copy(event.text);
      case 'toolDetailRequest': {
        const { messageId, toolIndex, name, detailRef } = event;
        return inputs.onToolDetailRequest?.({ messageId, toolIndex, name, detailRef });
      }
      case 'attachmentPreviewRequest': {
        const { messageId, path, name, mimeType } = event;
        const request = { messageId, path, name, mimeType };
        return inputs
          .onAttachmentPreviewRequest?.(request, (preview) => this.showPreview(request, preview))
          .catch(() => this.showPreview(request, null));
      }
      case 'scrollState': {
        const { distanceFromBottom, distanceFromTop, scrollTop, place } = event;
        const movedAway = distanceFromBottom > (this.reported?.distanceFromBottom ?? 0);
        this.reported = { scrollTop, distanceFromBottom, place };
        return inputs.onScrollState?.(
          distanceFromBottom,
          movedAway,
          scrollTop,
          distanceFromTop,
          place,
        );
      }
      case 'selection':
        this.selection = event.text;
        return undefined;
      case 'keyPress':
        return repeatKeyPress(event.press);
      case 'buttonPress':
        return repeatButtonPress();
      case 'perfSnapshot':
        return this.countMetrics(event.metrics);
      case 'longScreenshot': {
        const { requestId, dataUrl, width, height } = event;
        return this.screenshots.settle(requestId, { dataUrl, width, height });
      }
      case 'longScreenshotError':
        return this.screenshots.settle(event.requestId, new Error(event.error || 'capture_failed'));
    }
  }

  private openLink(url: string): void {
    const workerSessionId = parseWorkerSessionUrl(url);
    if (workerSessionId) this.inputs.onSessionPress?.(workerSessionId);
    else if (!url.startsWith(SESSION_URL_PREFIX) && !this.inputs.onLinkPress?.(url)) {
      openUrl(url).catch(() => {});
    }
  }

  private showPreview(
    { messageId: msgId, ...image }: AttachmentPreviewRequest,
    preview: string | null,
  ): void {
    const previewUrl = isBridgeSafePreviewUrl(preview) ? preview : null;
    const previewSize = previewUrl ? previewSizes.get(previewUrl) : undefined;
    this.post({ type: 'updateAttachmentPreview', msgId, ...image, previewUrl, previewSize });
  }

  private countMetrics(metrics: Record<string, PageMetric>): void {
    for (const [name, metric] of Object.entries(metrics)) {
      // The page reports its totals since it was started. Only what is new is added here.
      const growth = (field: keyof PageMetric) =>
        Math.max(0, metric[field] - (this.metrics[name]?.[field] ?? 0));
      incrementRuntimeMetric(`webview.${name}.count`, growth('count'));
      incrementRuntimeMetric(`webview.${name}.duration_ms`, growth('totalMs'));
    }
    this.metrics = metrics;
  }
}

function openingPlace(position: ChatScrollOffsets | null | undefined): ChatWebViewInitialScroll {
  if (!position) return { kind: 'bottom' };
  const { scrollTop, distanceFromBottom, place } = position;
  const known = !!place || (Number.isFinite(scrollTop) && scrollTop > 0);
  return known && distanceFromBottom > NEAR_BOTTOM_PX
    ? { kind: 'position', scrollTop, distanceFromBottom, place }
    : { kind: 'bottom' };
}

function copy(text: string): void {
  if (text) copyText(text).catch(() => tell('spaces_share_copy_failed'));
}

/** A script that sets the page's text size. No other change of the page bypasses the channel. */
const fontScript = (css: string): string => `(() => {
  const id = 'chat-font-size';
  const style = document.getElementById(id) ?? document.head.appendChild(document.createElement('style'));
  style.id = id;
  style.textContent = ${JSON.stringify(css)};
})()`;
