import { type ChatWebViewMessage, placeOfToolCall } from '@/chat-page/channel';
import { post } from '@/chat-page/page/bridge';
import type { Conversation } from '@/chat-page/page/conversation';
import { all, closest, identityOf, rowOf } from '@/chat-page/page/dom';
import type { MessageRendering } from '@/chat-page/page/message/rendering';
import { hasToolDetails } from '@/chat-page/page/message/toolCalls';
import { contentOf, createToolGroups, idsIn } from '@/chat-page/page/message/toolGroups';

export interface DisclosuresConfig {
  container: HTMLElement;
  conversation: Conversation;
  rendering: MessageRendering;
  /** Makes a change that the reader has asked for, and keeps the pressed element in its place. */
  changeAt: (pressed: Element, change: () => void) => void;
  /** Called when new content was put into the document. */
  filled: () => void;
}

/**
 * Everything that the reader can unfold. Folded messages and tool groups are drawn only when they are
 * opened. The details of a tool are requested when the reader opens the tool.
 */
export function createDisclosures({
  container,
  conversation,
  rendering,
  changeAt,
  filled,
}: DisclosuresConfig) {
  /** What the reader has opened (true) or closed (false). This is kept when the part is drawn again. */
  const choices = new Map<string, boolean>();

  /** The message whose text the reader is selecting. */
  let selectedId: string | undefined;
  /** The messages in sight of a reader who has scrolled away from the newest one. */
  let idsInSight = new Set<string>();

  const messagesIn = (ids = '') => ids.split(',').flatMap((id) => conversation.find(id) ?? []);
  const toolGroups = createToolGroups(messagesIn, (messageId) => isOpened(messageId));

  function fill(details: HTMLElement): void {
    const content = contentOf(details);
    if (!content || content.dataset.loaded === 'true') return;
    content.dataset.loaded = 'true';
    if (details.matches('.tool-group')) toolGroups.fill(details);
    else {
      const items = rendering.buildProcessRenderItems(messagesIn(details.dataset.processIds));
      content.innerHTML = items.map((item) => rendering.renderItemHtml(item)).join('');
    }
    reopen(content);
  }

  function setOpen(details: HTMLDetailsElement, open: boolean): void {
    choices.set(keyOf(details), open);
    details.open = open;
    if (open) {
      fill(details);
      filled();
    } else if (details.matches('.tool-group')) {
      toolGroups.empty(details);
      for (const id of idsIn(details)) choices.delete(`tool:${id}`);
    }
  }

  const isOpened = (messageId: string) =>
    ['tool', 'tool-group', 'thinking'].some((kind) => choices.get(`${kind}:${messageId}`)) ||
    messageId === selectedId ||
    idsInSight.has(messageId);

  /**
   * Whether the reader has opened or closed a fold. Its key has the id of its first message, which
   * changes when older messages are added to the fold. So the choice is looked up with the ids of all its
   * messages.
   */
  function choiceFor(details: HTMLElement): boolean | undefined {
    const [kind] = keyOf(details).split(':');
    const keys = [keyOf(details), ...idsIn(details).map((id) => `${kind}:${id}`)];
    return choices.get(keys.find((key) => choices.has(key)) ?? '');
  }

  /** A new fold is open if the reader has opened, selects or reads one of its messages. */
  const startsOpen = (details: HTMLElement) => choiceFor(details) ?? idsIn(details).some(isOpened);

  function reopen(root: HTMLElement): void {
    for (const details of all<HTMLDetailsElement>(root, 'details:not([open])')) {
      if (!startsOpen(details)) continue;
      choices.set(keyOf(details), true);
      details.open = true;
      fill(details);
    }
  }

  function requestToolDetail({ dataset }: HTMLElement): void {
    const { toolMessageId: messageId, toolName } = dataset;
    const toolIndex = Number.parseInt(dataset.toolIndex ?? '', 10) || 0;
    const calls = conversation.find(messageId)?.toolCalls;
    const call = calls?.[placeOfToolCall(calls, toolIndex)];
    if (!messageId || !call || call.detailStatus === 'loading' || call.detailStatus === 'loaded')
      return;
    if (hasToolDetails(call) && call.result != null) return;
    call.detailStatus = 'loading';
    const name = toolName || call.name;
    post({ type: 'toolDetailRequest', messageId, toolIndex, name, detailRef: call.detailRef });
  }

  container.addEventListener('click', (event) => {
    const summary = closest(event.target, 'summary');
    const details = summary?.parentElement;
    const more = closest(event.target, '.tool-group-more');
    const group = more?.closest<HTMLElement>('.tool-group');
    if (more && group) {
      changeAt(more, () => toolGroups.showMore(group));
    } else if (summary && details instanceof HTMLDetailsElement) {
      // The browser would open the element before its content is there.
      event.preventDefault();
      changeAt(summary, () => setOpen(details, !details.open));
      // The details are requested only here, when the reader opens the tool. If they were also requested
      // when a tool is drawn, a failed request would be repeated for ever.
      if (details.open) requestToolDetail(details);
    }
  });

  document.addEventListener('selectionchange', () => {
    const selection = getSelection();
    const text = selection?.isCollapsed === false ? selection.anchorNode : null;
    selectedId = rowOf(text instanceof Element ? text : (text?.parentElement ?? null))?.dataset.id;
  });

  // The browser's page search opens a fold by itself when it finds something there. This counts as a press.
  container.addEventListener(
    'toggle',
    ({ target }) => {
      if (target instanceof HTMLDetailsElement && target.open) setOpen(target, true);
    },
    true,
  );

  return {
    /** Opens the parts of a freshly drawn block that the reader had open before. */
    reopen,
    /** Receives the messages on the screen before they are drawn again, so that no new fold hides them. */
    staysInSight(messageIds: string[]): void {
      idsInSight = new Set(messageIds.filter((id) => conversation.find(id)?.content));
    },
    /** Whether the reader has opened a tool of this message whose details are still to come. */
    awaitsDetails: ({ id, toolCalls }: ChatWebViewMessage): boolean =>
      !!choices.get(`tool:${id}`) &&
      !!toolCalls?.some(({ detailStatus }) => detailStatus === 'loading'),
  };
}

const keyOf = (details: HTMLElement): string => identityOf(details) ?? '';
