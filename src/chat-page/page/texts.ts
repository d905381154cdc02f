import { pageSettings } from '@/chat-page/page/settings';

/** The texts that are used if the document's settings lack them. */
const defaults = {
  msgSending: '发送中…',
  msgStillSending: '发送中…',
  msgResend: '重新发送',
  msgSendFailed: '发送失败',
  msgCancelled: '消息已取消',
  copyFullText: 'Copy full text',
  copied: 'Copied',
  timeYesterday: '昨天',
  thought: '已深度思考',
  thinking: '思考中…',
  agentError: '⚠ 出错了',
  arguments: '参数',
  result: '结果',
  approvalNeeded: '需要用户确认',
  askedApproval: '请求确认',
  askedAtComputer: '请求在电脑上确认',
  command: '命令',
  toolCall: '工具调用',
  toolCodeTruncated: '已截断 __COUNT__ 字符，完整结果已保存。',
  toolGroupTools: '__COUNT__ 个工具',
  toolGroupMore: '再显示 __COUNT__ 个工具',
  toolDetailLoading: '正在从运行机器加载命令详情...',
  toolDetailCta: '展开后从运行机器加载命令详情。',
  toolDetailOffline: '需要运行机器在线才能查看详情。',
  toolDetailUnsupported: '当前 daemon 版本不支持按需查看工具详情。',
  toolDetailUnavailable: '这条工具详情在运行机器上不可用。',
  toolDetailError: '命令详情加载失败，请稍后重试。',
  toolResultOmitted: '执行结果未同步，结果保存在运行机器上。',
  toolTooDeep: '内容层级过深，无法显示。',
  gapLines: '__COUNT__ 个空行',
  gapBlanks: '__COUNT__ 个空白字符',
  processMessages: '__COUNT__ 条消息',
  processTools: '__COUNT__ 个工具',
  processMessagesWithTools: '__MESSAGES__ 条消息 · __TOOLS__ 个工具',
  wechatDeliveryKicker: '微信发送状态',
  wechatDeliveryFailedTitle: '未能自动发送到微信',
  wechatDeliveryTimeoutTitle: '你持续使用电脑超过 10 分钟，未能自动发送',
  wechatDeliveryManualReviewTitle: '发送状态不确定，请检查微信',
  wechatDeliveryOriginalContent: '原消息内容',
  wechatDeliveryCopyOriginal: '复制原消息',
  wechatDeliveryInlineQueued: '等待发送到微信',
  wechatDeliveryInlineWaitingIdle: '等待你停止操作后发送到微信',
  wechatDeliveryInlineSending: '正在发送到微信',
  wechatDeliveryInlineConfirming: '已交给微信，正在确认',
};

export type PageTextKey = keyof typeof defaults;
/** A key with "One" at its end has the text for a count of 1. */
export type PageTexts = Record<PageTextKey, string> & Partial<Record<`${PageTextKey}One`, string>>;

/** A text of the page. Placeholders such as "__COUNT__" are replaced by the numbers. */
export function pageText(
  key: PageTextKey,
  counts: { count?: number; messages?: number; tools?: number } = {},
): string {
  const { texts = {} } = pageSettings();
  let text = (counts.count === 1 && texts[`${key}One`]) || texts[key] || defaults[key];
  for (const [name, count] of Object.entries(counts)) {
    text = text.replaceAll(`__${name.toUpperCase()}__`, String(count));
  }
  return text;
}
