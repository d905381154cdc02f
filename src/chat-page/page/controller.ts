import type {
  ChatWebViewCommand,
  ChatWebViewInitialScroll,
  ChatWebViewMessage,
  ChatWebViewTheme,
} from '@/chat-page/channel';
import { post } from '@/chat-page/page/bridge';
import { captureLongScreenshot } from '@/chat-page/page/capture';
import { createPage } from '@/chat-page/page/createPage';
import { changeMessage } from '@/chat-page/page/message/changeMessage';
import { nameSpeakers } from '@/chat-page/page/message/speakers';
import { themeVariables } from '@/chat-page/page/themeVariables';

/**
 * Returns the function that applies a command to the page. The page's copy of the conversation changes at
 * once. Most changes are drawn in the next frame.
 */
export function createController(scrollRoot: HTMLElement, container: HTMLElement) {
  const page = createPage(scrollRoot, container);
  const { conversation, transcript, previews, disclosures, scroll, view, streaming } = page;
  const { drawSoon, drawNow, cancelDrawing, redraw } = page;

  function open(messages: ChatWebViewMessage[], initialScroll: ChatWebViewInitialScroll): void {
    streaming.finishAll();
    if (messages.some(({ id }) => conversation.find(id))) {
      // The same conversation was sent whole again. The reader's place in it is kept.
      conversation.replace(messages);
      drawSoon();
      return;
    }
    cancelDrawing();
    conversation.replace(messages);
    scroll.open(initialScroll.kind !== 'position', () => view.reset(initialScroll));
  }

  /** Adds messages. After a new message, no earlier reply grows any more. */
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
      if (command.type === 'updateTimestamp') conversation.sort();
      if (command.type === 'updateAttachments') previews.forget(message.id);
      redraw(message, isAwaited);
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
        conversation.setRun(command);
        open(command.messages, command.initialScroll);
        break;
      case 'clear':
        conversation.setRun({ runPhase: 'idle' });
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
        conversation.setRun(command);
        drawSoon();
        break;
      case 'setWaitingWorkers':
        conversation.setWaitingWorkers(command.workerIds);
        drawSoon();
        break;
      case 'setTheme':
        applyTheme(command.theme);
        break;
      case 'setSpeakers':
        nameSpeakers(command);
        break;
      case 'scrollToBottom':
        drawNow();
        scroll.resume(command.animated !== false);
        break;
      case 'scrollToTop':
        drawNow();
        scroll.leaveFor(view.bringTop(), command.animated !== false);
        break;
      case 'scrollToMessage': {
        drawNow();
        const target = view.bringMessage(command.messageId);
        if (target) scroll.leaveFor(target, command.animated !== false);
        break;
      }
      case 'captureLongScreenshot':
        drawNow();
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

/**
 * Tells the app that the messages are on the screen. The browser draws them in the next frame, so they are
 * visible when the frame after it begins. A hidden page has no frames, so it confirms nothing.
 */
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
