/** The AI tools on a machine. */
export const machineAgents = {
  // Installed agents
  machine_agents_current_summary: '{{name}} 上的 Agent',
  machine_agents_more_title: '接入更多 AI 工具',
  machine_agents_missing_hint: '输入想接入的工具，把生成的这句话发给你电脑上的 AI。',
  machine_agents_tool_label: '想接入的 AI 工具',
  machine_agents_tool_placeholder: '例如 Qwen Code',
  machine_agents_copy_help: '复制这句话',
  machine_agents_help_prompt:
    '请使用官方 Vantorel Skill（{{skillUrl}}）帮我将“{{agent}}”接入Vantorel；如需安装或配对，请按 {{installUrl}} 操作。',
  machine_agents_count_short: '{{count}} 个 Agent',
  machine_agents_summary: '{{count}} 个 AI 工具',
  machine_agents_summary_acp: '{{count}} 个 AI 工具 · {{acpCount}} 个通过 ACP 接入',
  machine_agents_summary_attention: '{{count}} 个 AI 工具 · {{attentionCount}} 个需要处理',
  machine_agents_summary_offline: '机器不在线 · {{count}} 个 AI 工具',
  machine_agents_screen_summary: '{{name}} · {{count}} 个 AI 工具',
  machine_agent_refresh_failed: 'Agent 检测刷新失败，请重试。',
  machine_agent_status_desc: '这台机器上的 AI 工具状态。',
  machine_agent_connected: '已连接',
  machine_agent_connected_version: '已连接 · 版本 {{version}}',
  machine_agent_not_connected: '未连接',
  machine_agent_version_mismatch_badge: '版本不一致',
  machine_agent_group_deep: '深度集成',
  machine_agent_group_acp: 'ACP 接入',
  machine_agent_acp_badge: 'ACP',
  machine_agent_available: '可用',
  machine_agent_available_to_install: '可安装',
  machine_agent_installed: '已安装',
  machine_agent_auth_required: '需要登录',
  machine_agent_auth_unavailable: '这个 Agent 不支持从手机发起登录，请在目标电脑上登录。',
  machine_agent_auth_on_machine:
    '该登录方式需要在目标电脑的交互终端中完成：vantorel agent auth {{id}}',
  machine_agent_auth_failed: 'Agent 登录失败',
  machine_agent_detail_version: '版本 {{version}}',
  machine_agent_none_installed: '没有找到已安装的 Agent',
  machine_agents_detecting: '正在检测 AI 工具，可能需要两分钟…',
  machine_agent_codex_versions: '命令行 {{cliVersion}} · 桌面版 {{desktopVersion}}',
  machine_agent_codex_version_mismatch_detail: 'Codex 命令行与桌面版的版本不一致，请核对后更新。',
  machine_agent_codex_version_compatible: 'Codex 命令行与桌面版的版本兼容。',
  machine_configured_agents: '已配置的 Agent',
  machine_configured_agents_short: '{{count}} 个已配置',
  installed_agents: '已安装',
  available_agents_to_install: '未安装',
  refresh_agents: '刷新 Agent 检测',
  agent_system_builtin_installed: '系统内置',
  agent_configured_simple: '已配置',
  agent_unconfigured_simple: '未配置',

  // Installing an agent
  install_agent_message: '请在这台电脑上安装 {{agent}}，并引导我完成登录。',
  install_agent_copy_label: '复制 {{agent}} 安装提示词',
  install_agent_copy_failed: '复制失败，请重试。',
  install_agent_copied_message: '已复制，发给电脑上的 AI 即可。',
  install_agent_copying: '正在复制…',
  install_agent_refresh_hint: '安装完成后，回到这里刷新 Agent 列表。',
  copy_agent_install_prompt: '复制安装提示词',

  // Setting up and testing an agent
  ai_setup_entry_hint: '安装、登录并测试这台电脑上的 AI 工具。',
  ai_setup_entry: 'AI 安装与登录帮助',
  ai_setup_checking: '正在检查…',
  ai_setup_state_offline: '先连接目标电脑',
  ai_setup_state_owner: '请机器主人完成准备',
  ai_setup_state_missing: '还需要准备运行工具',
  ai_setup_state_version: '运行工具版本需要核对',
  ai_setup_state_configuration: '登录或配置需要检查',
  ai_setup_state_login: '需要登录这个 AI 的账号',
  ai_setup_state_unknown: '已发现工具，登录状态待检查',
  ai_setup_state_authenticated: '已检测到登录',
  ai_setup_help_offline:
    '电脑关机、断网或已暂停时，无法检查 AI。请在目标电脑确认Vantorel运行状态；刷新不会解除你主动设置的暂停。',
  ai_setup_help_owner:
    '你可以使用已授权的能力，但不能替机器主人安装或配置 AI。请主人在这台电脑完成准备后再回来检查。',
  ai_setup_help_missing:
    '只有桌面聊天应用时，可能没有Vantorel可调用的工具。请先检查已有安装，再按官方步骤补齐缺少的部分，无需重装Vantorel。',
  ai_setup_help_version:
    '所选工具与桌面应用的版本不一致。请核对运行来源和厂商的更新说明，再重新检查。Vantorel不会自动升级工具，也不会关闭你的任务。',
  ai_setup_help_configuration:
    '请按官方说明检查账号、网络和配置，并保留已有的 API 或企业设置。检查失败不一定表示没有安装工具。',
  ai_setup_help_login:
    '运行工具已找到，请在目标电脑完成第三方账号登录，然后回到这里重新检查。Vantorel登录不能代替第三方登录。',
  ai_setup_help_unknown:
    '这个工具或较旧的Vantorel版本没有上报登录状态，先不用重装。可以在下面发送 hello 测试，或到目标电脑上查看是否已登录。',
  ai_setup_help_authenticated:
    '检测发现了登录凭据，但没有发送模型请求。可在下面测试所选模型能否回复；测试通过只说明这次连接可用，实际任务仍受额度和权限限制。',
  ai_setup_target: '请在「{{name}}」上操作 · {{os}}',
  ai_setup_tool_version: '当前运行工具版本：{{version}}',
  ai_setup_step_install: '1. 确认运行工具',
  ai_setup_step_login: '2. 在目标电脑登录',
  ai_setup_windows:
    'Windows：如果只装了 Codex 桌面版，还需要准备独立的命令行工具；Claude Code 请按所用版本的 Windows 要求安装。已经在用 WSL 时，请在工作目录所在的环境里安装和登录。',
  ai_setup_codex_windows:
    'Windows 上的 Codex：Vantorel只使用这台电脑上能直接运行的 Windows 版 Codex 命令行，找不到时不会改用 WSL 里的 Codex。Vantorel会自动识别 Codex 桌面版放在用户目录下的命令行副本；商店包内的程序系统不允许其他程序启动。找不到时，请先打开一次 Codex 桌面版，或另装独立命令行版并加入用户 PATH；也可以用环境变量 VANTOREL_CODEX_PATH 指向它的完整路径。修改后需要重启Vantorel Client，再点下面的重新检查。待发送的消息会保留，恢复后自动重试。',
  ai_setup_codex_wsl:
    '如果 Codex 装在 WSL 里：请在 WSL 中再安装并配对一个Vantorel Client。它会作为另一台电脑出现在你的账号里，需在那台电脑上新建会话；原来在 Windows 上的会话和消息不会转移过去。',
  ai_setup_unix:
    '在 Mac 上，Vantorel会先尝试 Codex / Claude 桌面版自带的可用工具，找不到时再按官方步骤安装命令行版。Mac / Linux 请使用终端；安装后打开新的终端窗口，确认命令能显示版本号。',
  ai_setup_official_install: '查看 {{agent}} 官方安装步骤',
  ai_setup_official_login: '查看官方登录与账号说明',
  ai_setup_login_hint:
    '在目标电脑打开终端，完成 {{agent}} 的官方登录；浏览器里的授权请由你本人确认。如果旧版本不支持下面的命令，请按它的官方登录说明操作。',
  ai_setup_login_hint_without_command:
    '在目标电脑打开终端，完成 {{agent}} 的官方登录；浏览器里的授权请由你本人确认。',
  ai_setup_account_limits:
    '第三方订阅、API 额度和企业配置由对应账号决定。不要把密码、验证码或密钥发到Vantorel群聊；如果登录取消或失效，可在厂商流程重新登录。',
  ai_setup_optional_ai: '可选：让已有的 AI 帮忙',
  ai_setup_optional_hint:
    '需要一个已经能在目标电脑上执行命令的 AI。没有的话，按上面的官方步骤操作即可，不必安装 Skill。',
  ai_setup_copy_prompt: '复制给我已有的 AI',
  ai_setup_prompt:
    '请帮我在「{{machine}}」（{{os}}）上准备好 {{agent}}，供Vantorel使用。先确认你能在这台电脑上执行命令，检查已有的Vantorel安装和运行状态，再运行 vantorel agent discover；已经可用的工具直接复用，不要重装。缺少的部分按 {{install}} 安装，再按 {{login}} 引导我本人登录；不要向我索要密码、验证码或密钥，也不要切换账号。完成后再次运行发现命令，使用它返回的工具类型 {{type}} 和模型。向我确认项目目录后，运行一次 vantorel agent check {{type}} --workdir "项目目录的绝对路径"；它会真实发送 hello，并使用我的模型额度。只有 ready=true 才算通过；失败时说明原因和下一步，不要反复发送。如果旧版本没有这些命令，请按原来的安装来源升级，或让我回到Vantorel里测试，不要另装一个 Client。最后提醒我刷新Vantorel，继续原来的任务。不要强制安装 Skill，不要创建群聊或智能体，不要停止正在运行的任务，也不要解除我主动设置的暂停。',
  ai_setup_check_again: '我已完成，重新检查',
  ai_setup_check_failed: '检查未完成。确认机器联网后重试；若安装刚完成，请在目标电脑核对运行环境。',
  ai_setup_first_task:
    '“重新检查”只刷新工具和登录状态。要确认模型确实能回复，请主动使用下面的 hello 测试；测试通过后返回原任务继续。',
  ai_setup_test_title: '3. 测试能否回复',
  ai_setup_test_hint:
    '选择这台电脑上的项目目录和模型，发送一次 hello 测试。会使用该 AI 的模型额度；测试不创建智能体或群聊，也不发送群消息。',
  ai_setup_test_action: '发送 hello 测试',
  ai_setup_test_running: '正在等待测试回复…',
  ai_setup_test_passed: '测试通过，所选 AI 和模型已返回 hello。可以回到原来的操作继续。',
  ai_setup_test_failed_hint:
    '请按上述原因检查安装、登录、目录、模型权限或网络。修复后可重新测试；已有选择会保留。',
  ai_setup_continue: '返回，继续刚才的操作',
  agent_upstream_unavailable: '模型服务暂时不可用（{{status}}），请稍后重试。',

  // An agent’s key and address
  agent_config_title_short: 'Agent 配置',
  agent_config_title: '配置 {{agent}}',
  agent_config_action: '配置',
  agent_config_desc: '配置只写入这台机器本地，Server 不保存 API Key 明文。',
  agent_config_test: '测试连接',
  agent_config_test_ok: '连接成功',
  agent_config_test_ok_desc: '这份配置可以使用。',
  agent_config_test_failed: '连接测试失败',
  agent_config_clear: '清除配置',
  agent_config_clear_failed: '配置清除失败',
  agent_config_saved: '配置已保存',
  agent_config_saved_desc: '新对话会使用这份配置。',
  agent_config_cleared: '配置已清除',
  agent_config_cleared_desc: '已从这台机器上删除保存的配置。',
  agent_config_save_failed: '配置保存失败',
  agent_config_base_url_or_token_required: '请填写 API Key 或服务地址。',
  agent_config_api_key_placeholder: '输入 API Key',
  agent_config_status_managed: '由Vantorel管理',
  agent_config_status_detected: '已检测到配置',
  agent_config_status_error: '配置异常',
  agent_config_status_missing: '未配置',
  agent_config_source_vantorel: 'Vantorel本机托管',
  agent_config_source_env: '环境变量',
  'agent_config_source_config-file': '配置文件',
  agent_config_source_keychain: '系统钥匙串',
  agent_config_source_unknown: '来源未知',

  // An agent’s capabilities
  acp_agent_detail_summary: '通过 ACP 接入 · 版本 {{version}}',
  acp_capabilities_title: '可用能力',
  acp_capabilities_separator: '、',
  acp_capabilities_basic: '基础对话',
  acp_capability_history: '浏览外部会话',
  acp_capability_import: '导入历史',
  acp_capability_resume: '继续会话',
  acp_capability_model_config: '选择模型和模式',
  acp_capability_permission: '确认操作',
  acp_capability_file_read: '读取项目文件',
  acp_capability_file_write: '修改项目文件',
  acp_capability_terminal: '运行终端命令',

  // An agent’s sessions that were started elsewhere
  acp_external_sessions_title: '外部会话',
  acp_external_sessions_empty: '没有找到可导入的外部会话',
  acp_external_sessions_unsupported: '这个 Agent 没有提供外部会话列表。',
  acp_external_sessions_failed: '外部会话加载失败',
  acp_external_session_untitled: '未命名会话',
  acp_external_resume_only: '这个 Agent 只能继续Vantorel已有历史的会话，不能首次导入旧内容。',
  acp_external_import_failed: '外部会话导入失败',
  acp_external_takeover_title: '在Vantorel中继续？',
  acp_external_takeover_body:
    '请先确认该会话没有在其他客户端运行。继续后，Vantorel将加载历史并接管后续对话。',
  acp_external_takeover_action: '加载并继续',
} as const;
