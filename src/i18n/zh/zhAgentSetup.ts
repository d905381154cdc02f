import { PUBLIC_SITE_URL } from '@/service/settings';

/** Preparing AI tools on a machine. */
export const zhAgentSetup = {
  desktop_client_missing_title: '安装独立 Vantorel Client',
  desktop_client_missing_body:
    'Desktop 仍可使用账号、群聊和远端机器。本机运行 AI 前，需要为当前用户单独安装并配对 Client。Desktop 不会自动安装 Client、Node.js 或第三方 AI。',
  desktop_client_copy_for_ai: '复制安装要求给 AI',
  desktop_client_manual_install: '查看手动安装步骤',
  desktop_client_recheck: '重新检查',
  desktop_client_action_failed: `操作未完成，请重试，或直接打开安装说明：${PUBLIC_SITE_URL}/install.md`,
  desktop_client_install_prompt: `请打开 ${PUBLIC_SITE_URL}/install.md 并按其中的说明，为当前用户安装或复用 Vantorel CLI 和官方 Vantorel Skill。先运行 vantorel --version 和 vantorel status --json，已经可用就不要重复安装。如果缺少 Node.js、npm、权限、PATH、网络或配对，请说明具体问题，并按官方步骤处理。安装、登录、配对或解除我主动设置的暂停之前，先征得我的确认。不要安装或登录其他厂商的 AI 工具，也不要修改项目文件。最后确认 CLI 已配对并正在运行，且新开的对话能找到这个 Skill，再告诉我这台机器可以在Vantorel里使用了。`,
  machine_agents_current_summary: '{{name}} 上的 Agent',
  machine_agents_more_title: '接入更多 AI 工具',
  machine_agents_missing_hint: '输入想接入的工具，把生成的这句话发给你电脑上的 AI。',
  machine_agents_tool_label: '想接入的 AI 工具',
  machine_agents_tool_placeholder: '例如 Qwen Code',
  machine_agents_copy_help: '复制这句话',
  machine_agents_help_prompt:
    '请使用官方 Vantorel Skill（{{skillUrl}}）帮我将“{{agent}}”接入Vantorel；如需安装或配对，请按 {{installUrl}} 操作。',
  agents_validation_quota_exceeded:
    '当前 AI 账号的额度、订阅或请求频率限制了这次测试，请在厂商账号中检查后再试。',
  agents_validation_network_failed: '目标电脑暂时无法连接 AI 服务，请检查网络后重试。',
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
  ai_setup_windows:
    'Windows：如果只装了 Codex 桌面版，还需要准备独立的命令行工具；Claude Code 请按所用版本的 Windows 要求安装。已经在用 WSL 时，请在工作目录所在的环境里安装和登录。',
  ai_setup_codex_windows:
    'Windows 上的 Codex：Vantorel只使用这台电脑上能直接运行的 Windows 版 Codex 命令行，找不到时不会改用 WSL 里的 Codex。Vantorel会自动识别 Codex 桌面版放在用户目录下的命令行副本；商店包内的程序系统不允许其他程序启动。找不到时，请先打开一次 Codex 桌面版，或另装独立命令行版并加入用户 PATH；也可以用环境变量 VANTOREL_CODEX_PATH 指向它的完整路径。修改后需要重启Vantorel Client，再点下面的重新检查。待发送的消息会保留，恢复后自动重试。',
  ai_setup_codex_wsl:
    '如果 Codex 装在 WSL 里：请在 WSL 中再安装并配对一个Vantorel Client。它会作为另一台电脑出现在你的账号里，需在那台电脑上新建会话；原来在 Windows 上的会话和消息不会转移过去。',
  ai_setup_unix:
    '在 Mac 上，Vantorel会先尝试 Codex / Claude 桌面版自带的可用工具，找不到时再按官方步骤安装命令行版。Mac / Linux 请使用终端；安装后打开新的终端窗口，确认命令能显示版本号。',
  ai_setup_official_install: '查看 {{agent}} 官方安装步骤',
  ai_setup_step_login: '2. 在目标电脑登录',
  ai_setup_login_hint:
    '在目标电脑打开终端，完成 {{agent}} 的官方登录；浏览器里的授权请由你本人确认。如果旧版本不支持下面的命令，请按它的官方登录说明操作。',
  ai_setup_official_login: '查看官方登录与账号说明',
  ai_setup_account_limits:
    '第三方订阅、API 额度和企业配置由对应账号决定。不要把密码、验证码或密钥发到Vantorel群聊；如果登录取消或失效，可在厂商流程重新登录。',
  ai_setup_optional_ai: '可选：让已有的 AI 帮忙',
  ai_setup_optional_hint:
    '需要一个已经能在目标电脑上执行命令的 AI。没有的话，按上面的官方步骤操作即可，不必安装 Skill。',
  ai_setup_copy_prompt: '复制给我已有的 AI',
  ai_setup_prompt:
    '请帮我在「{{machine}}」（{{os}}）上准备好 {{agent}}，供Vantorel使用。先确认你能在这台电脑上执行命令，检查已有的Vantorel安装和运行状态，再运行 vantorel agent discover；已经可用的工具直接复用，不要重装。缺少的部分按 {{install}} 安装，再按 {{login}} 引导我本人登录；不要向我索要密码、验证码或密钥，也不要切换账号。完成后再次运行发现命令，使用它返回的工具类型 {{type}} 和模型。向我确认项目目录后，运行一次 vantorel agent check {{type}} --workdir "项目目录的绝对路径"；它会真实发送 hello，并使用我的模型额度。只有 ready=true 才算通过；失败时说明原因和下一步，不要反复发送。如果旧版本没有这些命令，请按原来的安装来源升级，或让我回到Vantorel里测试，不要另装一个 Client。最后提醒我刷新Vantorel，继续原来的任务。不要强制安装 Skill，不要创建群聊或智能体，不要停止正在运行的任务，也不要解除我主动设置的暂停。',
  ai_setup_check_again: '我已完成，重新检查',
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
  ai_setup_check_failed: '检查未完成。确认机器联网后重试；若安装刚完成，请在目标电脑核对运行环境。',
} as const;
