/*
 * Records two conversations about states: one in which several workers report on their tasks, and
 * one in which messages wait, fail or remain uncertain. Worker reports are ordinary agent messages
 * that begin with a link to a session, while the send states are carried by fields beside the
 * content.
 */
import { agent, shell, user } from '@/chat-page/recorded/messages';
import type { ChannelDeliveryStatusPayload } from '@/model/message/messagePayload';

/**
 * The task's length serves as the session number, so reports on one task share a link: the coupon
 * task has 7 characters and gets sess_worker_7 each time. Two tasks of equal length would share
 * one too.
 */
const report = (event: string, task: string, text = '') =>
  agent(`[${event} · ${task}](vantorel://session/sess_worker_${task.length}) ${text}`);

/**
 * The content is put both in the message and in the payload. As "more" comes last, it can add
 * fields such as copyText, which holds the text when the content is empty.
 */
const undelivered = (
  status: string,
  content: string,
  more?: Partial<ChannelDeliveryStatusPayload>,
) =>
  agent(content, {
    channelDelivery: {
      v: 1,
      type: 'channel_delivery_status',
      channel: 'wechat',
      agentVisible: false,
      status,
      content,
      ...more,
    },
  });

export const workers = [
  user('把结算页的三个问题分给不同的 Agent 处理。'),
  agent('好的，我先把任务拆开。'),
  report('创建 Agent', '修复优惠券叠加', '两张优惠券同时使用时金额为负数。'),
  report('Agent 执行中', 'Translate the checkout page into five languages', '3 of 5 done'),
  shell('git fetch', 'Already up to date.'),
  agent('优惠券的规则需要补充说明。'),
  report('发送消息', '修复优惠券叠加', '每个订单**最多**使用一张，详见 [规则](docs/coupons.md)。'),
  report(
    'Agent 完成',
    '修复优惠券叠加',
    '已修复，并补充了 `coupon.test.ts` 中的 6 个测试用例，全部通过。',
  ),
  report('Agent 失败', '升级支付 SDK', '缺少沙箱环境的证书。'),
  report('Agent 已停止', '清理旧样式'),
  agent('优惠券的问题已经修复。支付 SDK 需要你提供沙箱证书后才能继续。'),
];

/**
 * Two of the user messages have the status "sending"; only the one with a queueMessageId is
 * waiting in the queue.
 */
export const sendStates = [
  user('Answer the customer in WeChat.'),
  agent('您好，订单已经发出，预计明天送达。', { wechatRpaDelivery: { status: 'sending' } }),
  user('Send the tracking number too.'),
  agent('单号是 7731 0042 8865。', {
    wechatRpaDelivery: { status: 'queued', reasonCode: 'recent_keyboard_activity' },
  }),
  user('Did it go out?'),
  undelivered('failed:user_active_timeout', '', { copyText: '单号是 7731 0042 8865。' }),
  user('Try once more.'),
  undelivered('manual_review', 'The WeChat window closed while the message was being sent.'),
  user('Summarise the thread.'),
  agent('The model provider refused the request: rate limit reached.', { status: 'error' }),
  user('This one waits in the queue.', { status: 'sending', queueMessageId: 'queued-1' }),
  user('This one could not be sent.', { status: 'error' }),
  user('Nobody knows whether this one arrived.', { status: 'uncertain' }),
  user('This one is on its way.', { status: 'sending' }),
];
