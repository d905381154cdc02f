import type { ChatMessage } from '@/model/message/chatMessage';
import type { SessionExternalChannel, WeChatRpaPendingReply } from '@/model/session/session';

/** With the type "wechat-rpa", a program delivers the replies by operating the WeChat app on a computer. */
type Channel = SessionExternalChannel | null | undefined;

const WAITING = ['queued', 'sending', 'sent_unconfirmed'];

export const isRenderableWeChatRpaPendingReply = (reply: WeChatRpaPendingReply): boolean =>
  !!reply.idempotencyKey && WAITING.includes(reply.status ?? '');

/** Marks the replies that were not sent to WeChat yet. Returns the same list if there are none. */
export function decorateMessagesWithWeChatRpaPendingReplies(
  messages: readonly ChatMessage[],
  channel: Channel,
): readonly ChatMessage[] {
  if (channel?.type !== 'wechat-rpa') return messages;
  const replies = new Map<string, WeChatRpaPendingReply>();
  for (const reply of channel.wechatRpaPendingReplies ?? []) {
    if (!isRenderableWeChatRpaPendingReply(reply)) continue;
    for (const key of [reply.replyId?.trim(), reply.idempotencyKey?.trim()]) {
      if (key && !replies.has(key)) replies.set(key, reply);
    }
  }
  if (!messages.some(({ id }) => replies.has(id.trim()))) return messages;
  return messages.map((message) => {
    const wechatRpaDelivery = replies.get(message.id.trim());
    return wechatRpaDelivery ? { ...message, wechatRpaDelivery } : message;
  });
}

const TAP = 'wechat_delivery_notice_tap';
const OPEN = 'wechat_delivery_notice_open_channel';

export function summarizeWeChatRpaDeliveryNotice(
  channel: Channel,
  messages: readonly ChatMessage[],
) {
  if (channel?.type !== 'wechat-rpa') return null;
  const pending = channel.wechatRpaPendingReplyCount ?? 0;
  const issue = messages.filter(({ channelDelivery }) =>
    /^failed|^manual_review$/.test(channelDelivery?.status ?? ''),
  ).length;
  const options = { pending, issue, count: pending || issue };
  const notice = <const Title, const Description>(titleKey: Title, descKey: Description) => ({
    titleKey,
    descKey,
    options,
  });

  if (pending > 0 && issue > 0) return notice('wechat_delivery_notice_mixed', TAP);
  if (pending > 0) return notice('wechat_delivery_notice_pending', OPEN);
  if (issue > 0) return notice('wechat_delivery_notice_issue', TAP);
  const state = channel.wechatRpaRuntimeState;
  if (state === 'interrupted' || state === 'cooldown') {
    return notice('wechat_delivery_notice_runtime_paused', OPEN);
  }
  return state === 'retrying' ? notice('wechat_delivery_notice_retrying', OPEN) : null;
}
