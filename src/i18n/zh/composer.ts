/** The composer, the queue and the consent to AI. */
export const composer = {
  // Input and attachments
  input_placeholder: '输入消息…',
  composer_full: '最多 {{max}} 个字符，多出的部分不会保留。',
  composer_over_full: '不能再输入更多文字。',
  composer_files_full: '最多 {{max}} 个文件，多出的没有添加。',
  composer_unsent_words: '你还没发出的内容',
  composer_more_actions: '更多操作',
  attach_file: '附加文件',
  attach_selected: '添加所选文件',
  attached: '已添加',
  pick_image: '照片和视频',
  pick_file: '选择文件',
  paste_image: '粘贴图片',

  // Model and reasoning effort
  model: '模型',
  model_selector_title: '选择模型',
  model_selector_default: '默认模型',
  model_selector_current: '当前模型',
  model_selector_refresh: '刷新模型列表',
  model_selector_search: '搜索模型',
  model_selector_no_results: '没有匹配的模型',
  model_selector_recent: '最近使用',
  model_selector_all: '全部模型',
  model_selector_switch_agent: '切换 Agent',
  model_selector_fastest: '最快',
  model_selector_strongest: '最强',
  model_follow_agent: '跟随智能体',
  model_new_session_hint: '切换 Agent 将创建新会话',
  model_refresh_failed: '模型列表刷新失败',
  model_switch_failed: '模型切换失败',
  model_list_empty: '模型列表未加载，请刷新重试',
  model_not_loaded: '模型未加载',
  kivo_model_standard: '标准',
  kivo_model_fast: '快速',
  reasoning_effort: '思考强度',
  reasoning_effort_low: '低',
  reasoning_effort_medium: '中',
  reasoning_effort_high: '高',
  reasoning_effort_xhigh: '超高',
  reasoning_effort_ultra: 'Ultra',
  reasoning_effort_max: '最大',

  // An agent’s capabilities
  agent_capabilities_action: 'Agent 能力',
  agent_capabilities_title: '{{agent}} 能力',
  agent_capabilities_empty: '没有找到可调用的能力',
  agent_capabilities_empty_desc:
    '请在 {{agent}} 中安装 Skill 或插件，然后回到这里刷新。Vantorel不负责安装或管理。',
  agent_capabilities_unavailable: '当前 Client 暂不支持读取 Agent 能力，请升级后重试。',
  agent_capability_source_personal: '个人能力',
  agent_capability_source_project: '项目能力',
  agent_capability_source_plugin: '插件能力',
  agent_capability_source_system: '系统能力',

  // The queue
  queue_delete: '删除待处理消息',
  queue_delete_with_summary: '删除待处理消息：{{summary}}',
  queue_view_full_message: '查看完整的排队消息',
  queue_full_message_title: '排队消息',
  queue_process_to_here: '处理到这一条',
  queue_action_failed: '待处理消息操作失败，请重试。',
  queue_delete_too_late: '未能删除：Agent 已经开始处理这条消息。',
  queued_attachment_only: '仅附件',
  queued_attachment_count: '{{count}} 个附件',

  // Consent to sending data to AI
  ai_consent_personal_title: '连接你的 AI',
  ai_consent_personal_body:
    'Vantorel会把你主动发送的文字、所选附件，以及完成请求所需的会话或项目上下文，转交给你连接的 AI 处理。是否继续？',
  ai_consent_room_title: '群内 AI 可能处理你的消息',
  ai_consent_room_body:
    '这个群里有各种 AI。你发送的消息和附件可能被群内 AI 读取和处理。是否允许并继续发送？',
  ai_consent_voice_title: '使用 AI 语音服务',
  ai_consent_voice_body:
    'Vantorel会把通话音频、转写文字及完成请求所需的上下文交给 AI 语音服务处理。是否继续？',
  ai_consent_allow_connect: '同意并连接',
  ai_consent_allow_room: '同意并发送',
  ai_consent_allow_voice: '同意并开始',
  ai_consent_not_now: '暂不使用',
  ai_consent_privacy: '隐私政策',
  ai_consent_settings_title: 'AI 数据与隐私',
  ai_consent_settings_body:
    '你可以查看隐私政策，或撤回此前对 AI 数据处理的许可。撤回后，下次使用相关功能时会重新询问。',
  ai_consent_revoke: '撤回许可',
  ai_consent_revoked: '已撤回 AI 数据处理许可',
} as const;
