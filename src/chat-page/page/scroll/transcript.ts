import type { ChatWebViewMessage } from '@/chat-page/channel';
import type { Conversation } from '@/chat-page/page/conversation';
import { clamp } from '@/chat-page/page/dom';
import type { ChatRenderItem, MessageRendering } from '@/chat-page/page/message/rendering';
import { escapeHtml } from '@/model/text/escapeHtml';

const MAX_HTML_CACHE_ITEMS = 160;

/** An item in its place in the transcript. */
export interface Entry {
  item: ChatRenderItem;
  /** Whether the item's time is shown above it. */
  separated: boolean;
  /** Equal signatures mean equal markup. */
  signature: string;
}

/**
 * The conversation as a list of items, with their markup and their heights. Does not touch the
 * document.
 */
export class Transcript {
  entries: Entry[] = [];
  private indexByMessage = new Map<string, number>();
  private readonly heights = new Map<string, { signature: string; height: number }>();
  /** Least recently used first. */
  private readonly markup = new Map<string, { signature: string; html: string }>();

  constructor(
    private readonly conversation: Conversation,
    private readonly rendering: MessageRendering,
  ) {}

  rebuild(): void {
    const items = this.rendering.buildRenderItems(this.conversation.getMessages());
    this.indexByMessage = new Map();
    this.entries = items.map((item, index) => {
      const previous = items[index - 1];
      const separated =
        !previous ||
        (!item.continuesTurn && this.rendering.isTimeSeparated(previous.lastTs, item.ts));
      let signature = `${item.type} ${separated} ${this.toolCount(item)}`;
      for (const message of messagesOf(item)) {
        this.indexByMessage.set(message.id, index);
        signature += ` ${message.id}:${this.conversation.versionOf(message)}`;
      }
      return { item, separated, signature };
    });
  }

  /** The index of the item that a message belongs to. */
  indexOf(messageId: string | undefined): number | undefined {
    return this.indexByMessage.get(messageId ?? '');
  }

  forgetAll(): void {
    this.heights.clear();
    this.markup.clear();
  }

  /** To be called when the text of a message has grown without a new version. */
  forgetMarkup(messageId: string): void {
    const entry = this.entries[this.indexOf(messageId) ?? -1];
    if (entry) this.markup.delete(entry.item.key);
  }

  blockHtml({ item, separated, signature }: Entry): string {
    const known = this.markup.get(item.key);
    const html = known?.signature === signature ? known.html : this.rendering.renderItemHtml(item);
    this.markup.delete(item.key);
    this.markup.set(item.key, { signature, html });
    for (const oldest of this.markup.keys()) {
      if (this.markup.size <= MAX_HTML_CACHE_ITEMS) break;
      this.markup.delete(oldest);
    }
    const time = separated ? this.rendering.timeSeparatorHtml(item.ts) : '';
    return `<div class="chat-virtual-item" data-virtual-key="${escapeHtml(item.key)}">${time}${html}</div>`;
  }

  recordHeight({ item, signature }: Entry, height: number): void {
    if (height > 0) this.heights.set(item.key, { signature, height });
  }

  /** Adds up the heights of the items from `start` up to `end`. Heights of undrawn items are estimated. */
  heightOf(start = 0, end = this.entries.length): number {
    return this.entries.slice(start, end).reduce((sum, entry) => sum + this.entryHeight(entry), 0);
  }

  indexAtOffset(offset: number): number {
    let bottom = 0;
    const index = this.entries.findIndex((entry) => {
      bottom += this.entryHeight(entry);
      return bottom > offset;
    });
    return index < 0 ? this.entries.length - 1 : index;
  }

  private entryHeight({ item, separated, signature }: Entry): number {
    const known = this.heights.get(item.key);
    return known?.signature === signature ? known.height : estimate(item) + (separated ? 40 : 0);
  }

  /**
   * The number in the title of a tool group. It may be greater than the number of tools in the group, so it
   * is a part of the signature.
   */
  private toolCount(item: ChatRenderItem): number | undefined {
    return item.type === 'tool-group' ? this.rendering.toolCountOf(item.messages) : undefined;
  }
}

/** The message that is always shown in an item, even if the others are folded. */
export function unfoldedMessage({ item }: Entry): string | undefined {
  if (item.type === 'message') return item.message.id;
  return item.type === 'collapsed-run' ? item.finalMessage.id : undefined;
}

export function messagesOf(item: ChatRenderItem): ChatWebViewMessage[] {
  if (item.type === 'message') return [item.message];
  return item.type === 'collapsed-run' ? [...item.messages, item.finalMessage] : item.messages;
}

function estimate(item: ChatRenderItem): number {
  if (item.type === 'tool-group') return clamp(54 + 38 * item.messages.length, 72, 720);
  if (item.type !== 'collapsed-run') return estimateText(messagesOf(item));
  const folds = [item.leadingMessages, item.trailingTools].filter((fold) => fold.length > 0);
  return estimateText([item.finalMessage]) + 44 * folds.length;
}

function estimateText(messages: ChatWebViewMessage[]): number {
  let characters = 0;
  let attachments = 0;
  for (const message of messages) {
    characters += message.content.length + (message.thinking?.length ?? 0);
    attachments += message.attachments?.length ?? 0;
  }
  return Math.min(72 + 22 * Math.ceil(characters / 28) + 92 * attachments, 1800);
}
