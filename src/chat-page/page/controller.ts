import type {
  ChatWebViewCommand,
  ChatWebViewInitialScroll,
  ChatWebViewMessage,
  ChatWebViewTheme,
} from '@/chat-page/channel';
import { post } from '@/chat-page/page/bridge';
import { captureLongScreenshot } from '@/chat-page/page/capture';
import { Conversation } from '@/chat-page/page/conversation';
import { all } from '@/chat-page/page/dom';
import { watchCopying } from '@/chat-page/page/input/copying';
import { markWorkerRows, watchPresses } from '@/chat-page/page/input/presses';
import { watchThumbnails } from '@/chat-page/page/message/attachments';
import { changeMessage } from '@/chat-page/page/message/changeMessage';
import { createDisclosures } from '@/chat-page/page/message/disclosures';
import { createImagePreviews } from '@/chat-page/page/message/imagePreviews';
import { createMessageRendering } from '@/chat-page/page/message/rendering';
import { ScrollFollow } from '@/chat-page/page/scroll/scrollFollow';
import { Transcript } from '@/chat-page/page/scroll/transcript';
import { VirtualWindow } from '@/chat-page/page/scroll/virtualWindow';
import { BlockList } from '@/chat-page/page/streaming/blockList';
import { bundleBlocks } from '@/chat-page/page/streaming/bundleBlocks';
import { Streaming } from '@/chat-page/page/streaming/streaming';
import { themeVariables } from '@/chat-page/page/themeVariables';

/**
 * Puts the page together and gives the function that applies a command. Commands change the
 * conversation at once; the document follows in the next frame, once for all of them.
 */
export function createController(scrollRoot: HTMLElement, container: HTMLElement) {
  const conversation = new Conversation();
  const rendering = createMessageRendering(conversation);
  const transcript = new Transcript(conversation, rendering);
  const previews = createImagePreviews(scrollRoot);
  const disclosures = createDisclosures({
    container,
    conversation,
    rendering,
    changeAt: (pressed, change) => scroll.changeAt(pressed, change),
    filled: previews.watch,
  });

  const scroll: ScrollFollow = new ScrollFollow({
    scrollRoot,
    container,
    ensureBottomWindow: () => view.ensureBottomWindow(),
    handleHistoryScroll: () => view.handleScroll(),
    report: () =>
      post({
        type: 'scrollState',
        distanceFromBottom: scroll.distanceFromBottom(),
        distanceFromTop: Math.max(0, scrollRoot.scrollTop),
        scrollTop: scrollRoot.scrollTop,
        place: view.placesOnScreen()[0],
      }),
  });

  const view = new VirtualWindow({
    scrollRoot,
    transcript,
    list: new BlockList({
      container,
      blockHtml: (entry) => transcript.blockHtml(entry),
      prepare(fresh) {
        disclosures.reopen(fresh);
        markWorkerRows(fresh);
        for (const body of all(fresh, '.md')) bundleBlocks(body);
      },
    }),
    tailHtml: () => (rendering.shouldShowTypingIndicator() ? rendering.typingHtml() : ''),
    scrollTo: scroll.scrollTo,
    keepPlace: scroll.keepPlace,
    staysInSight: disclosures.staysInSight,
    afterRender: previews.watch,
  });

  const streaming = new Streaming({
    rowOf: view.rowOf,
    isIdle: () => conversation.getRunPhase() === 'idle',
    redraw,
  });

  watchPresses(container);
  watchCopying(conversation);
  watchThumbnails(container);

  let pendingFrame: number | undefined;
  /** The details have come that the reader opened a tool for. */
  let answersReader = false;

  function drawSoon(): void {
    pendingFrame ??= requestAnimationFrame(drawPending);
  }

  function drawPending(): void {
    if (pendingFrame === undefined) return;
    cancelPending();
    if (answersReader) scroll.changeForReader(() => view.refresh(false));
    else view.refresh(scroll.canFollow());
    answersReader = false;
    scroll.layoutChanged();
  }

  function cancelPending(): void {
    if (pendingFrame !== undefined) cancelAnimationFrame(pendingFrame);
    pendingFrame = undefined;
  }

  function redraw(message: ChatWebViewMessage): void {
    conversation.markChanged(message);
    drawSoon();
  }

  function open(messages: ChatWebViewMessage[], initialScroll: ChatWebViewInitialScroll): void {
    streaming.finishAll();
    if (messages.some(({ id }) => conversation.find(id))) {
      // The same conversation, sent whole: the reader is in the middle of it.
      conversation.replace(messages);
      drawSoon();
      return;
    }
    cancelPending();
    conversation.replace(messages);
    scroll.reset(initialScroll.kind !== 'position');
    view.reset(initialScroll);
  }

  /** What comes after a reply ends it. */
  function add(messages: ChatWebViewMessage[]): void {
    streaming.finishAll();
    conversation.add(messages);
    drawSoon();
  }

  function applyToMessage(command: Extract<ChatWebViewCommand, { msgId: string }>): void {
    const message = conversation.find(command.msgId);
    if (!message) return;
    if (command.type === 'streamToken' || command.type === 'updateContent') {
      message.content = 'token' in command ? message.content + command.token : command.content;
      transcript.forgetMarkup(message.id);
      streaming.textChanged(message);
    } else if (command.type === 'streamEnd') {
      streaming.finish(message);
    } else {
      const isAwaited = disclosures.awaitsDetails(message);
      if (!changeMessage(message, command)) return;
      answersReader ||= isAwaited;
      if (command.type === 'updateTimestamp') conversation.sort();
      if (command.type === 'updateAttachments') previews.forget(message.id);
      redraw(message);
    }
  }

  return function apply(command: ChatWebViewCommand): void {
    if ('msgId' in command) {
      applyToMessage(command);
      return;
    }
    switch (command.type) {
      case 'init':
        applyTheme(command.theme);
        previews.forget();
        conversation.setRun(command.runPhase, command.activeToolCallCount);
        open(command.messages, command.initialScroll);
        break;
      case 'clear':
        conversation.setRun('idle');
        open([], { kind: 'bottom' });
        break;
      case 'prependMessages':
        conversation.prepend(command.messages);
        drawSoon();
        break;
      case 'addMessage':
        add([command.message]);
        break;
      case 'addMessages':
        add(command.messages);
        break;
      case 'setRunPhase':
        if (command.runPhase !== 'streaming_text') streaming.finishAll();
        conversation.setRun(command.runPhase, command.activeToolCallCount);
        drawSoon();
        break;
      case 'setTheme':
        applyTheme(command.theme);
        break;
      case 'scrollToBottom':
        drawPending();
        scroll.resume(command.animated !== false);
        break;
      case 'scrollToTop':
        drawPending();
        scroll.leaveFor(view.bringTop(), command.animated !== false);
        break;
      case 'scrollToMessage': {
        drawPending();
        const target = view.bringMessage(command.messageId);
        if (target) scroll.leaveFor(target, command.animated !== false);
        break;
      }
      case 'captureLongScreenshot':
        drawPending();
        captureLongScreenshot(command, {
          scrollRoot,
          container,
          buildFullHtml: () =>
            transcript.entries.map((entry) => transcript.blockHtml(entry)).join(''),
          post,
        });
        break;
      case 'ackPresentation':
        acknowledge(command.presentationToken);
        break;
      case 'viewportChanged':
        scroll.layoutChanged();
        break;
    }
  };
}

/** The first frame draws what came before; by the second it is on the screen. A hidden page has none. */
function acknowledge(presentationToken: string): void {
  if (!presentationToken) return;
  requestAnimationFrame(() =>
    requestAnimationFrame(() => post({ type: 'messagesPresented', presentationToken })),
  );
}

function applyTheme({ isDark, colors }: ChatWebViewTheme): void {
  const root = document.documentElement;
  root.classList.toggle('dark', isDark);
  for (const [name, value] of themeVariables(colors)) root.style.setProperty(name, value);
}
