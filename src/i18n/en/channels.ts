/** Linking a conversation to a chat service. WeChat has a file of its own. */
export const channels = {
  // All chat services
  manager_external_provider_wecom: 'WeCom',
  manager_external_provider_feishu: 'Feishu',
  manager_external_provider_wechat_rpa_short: 'WeChat',
} as const;
