import { copyButtonHtml } from '@/chat-page/page/message/copyButton';
import { type PageTextKey, pageText } from '@/chat-page/page/texts';
import type { ChannelDeliveryStatusPayload } from '@/model/message/messagePayload';
import type { WeChatRpaPendingReply } from '@/model/session/session';
import { escapeHtml } from '@/model/text/escapeHtml';

/** A reply with one of these reasons waits until nobody uses the machine, which types it into WeChat. */
const PERSON_AT_MACHINE = new Set([
  'recent_mouse_activity',
  'recent_mouse_click',
  'recent_scroll_activity',
  'recent_keyboard_activity',
  'frontmost_app_changed',
]);

/**
 * Says that a reply could not be sent to WeChat, and shows its text, so that the user can send it by
 * hand.
 */
export function deliveryCardHtml(messageId: string, record: ChannelDeliveryStatusPayload): string {
  const title = pageText(cardTitle(record));
  const original = record.copyText?.trim();
  const body = original
    ? part('original-label', pageText('wechatDeliveryOriginalContent')) +
      part('original', original) +
      copyButtonHtml(
        'delivery-copy-btn',
        messageId,
        pageText('wechatDeliveryCopyOriginal'),
        original,
      )
    : part('detail', record.content === title ? '' : record.content);
  return `<div class="delivery-card">${part('kicker', pageText('wechatDeliveryKicker'))}${part('title', title)}${body}</div>`;
}

/** The state of a reply that is being sent to WeChat. */
export function inlineDeliveryHtml(reply: WeChatRpaPendingReply | undefined): string {
  if (!reply) return '';
  return (
    `<div class="delivery-inline" aria-label="${escapeHtml(pageText('wechatDeliveryKicker'))}">` +
    `<span class="delivery-inline-dot"></span>${escapeHtml(pageText(inlineText(reply)))}</div>`
  );
}

function part(name: string, text: string): string {
  return text ? `<div class="delivery-${name}">${escapeHtml(text)}</div>` : '';
}

function cardTitle({ status, reasonCode }: ChannelDeliveryStatusPayload): PageTextKey {
  if (status === 'manual_review') return 'wechatDeliveryManualReviewTitle';
  const timedOut = reasonCode === 'user_active_timeout' || status === 'failed:user_active_timeout';
  return timedOut ? 'wechatDeliveryTimeoutTitle' : 'wechatDeliveryFailedTitle';
}

function inlineText({ status, reasonCode = '' }: WeChatRpaPendingReply): PageTextKey {
  if (status === 'sending') return 'wechatDeliveryInlineSending';
  if (status === 'sent_unconfirmed') return 'wechatDeliveryInlineConfirming';
  return PERSON_AT_MACHINE.has(reasonCode)
    ? 'wechatDeliveryInlineWaitingIdle'
    : 'wechatDeliveryInlineQueued';
}
