/** A conversation linked to WeChat on one of the machines. */
export const wechat = {
  // Delivery of a reply
  wechat_delivery_status_kicker: 'WeChat delivery status',
  wechat_delivery_failed_title: 'Could not send to WeChat automatically',
  wechat_delivery_timeout_title:
    'You used the computer for over 10 minutes, so WeChat auto-send failed',
  wechat_delivery_manual_review_title: 'Delivery status is uncertain. Check WeChat',
  wechat_delivery_original_content: 'Original message',
  wechat_delivery_copy_original: 'Copy original',
  wechat_delivery_notice_pending: '{{count}} WeChat message(s) waiting to send',
  wechat_delivery_notice_issue: '{{count}} WeChat delivery item(s) need attention',
  wechat_delivery_notice_mixed:
    '{{pending}} waiting to send, $t(attention_count, {"count": {{issue}} })',
  wechat_delivery_notice_runtime_paused: 'WeChat channel yielded computer control',
  wechat_delivery_notice_retrying: 'WeChat channel will try again shortly',
  wechat_delivery_notice_tap: 'Tap to jump to the delivery status message',
  wechat_delivery_notice_open_channel: 'Tap to view WeChat channel status',
  wechat_delivery_inline_queued: 'Waiting to send to WeChat',
  wechat_delivery_inline_waiting_idle: 'Waiting until you stop using this computer',
  wechat_delivery_inline_sending: 'Sending to WeChat',
  wechat_delivery_inline_confirming: 'Sent to WeChat, confirming delivery',
} as const;
