import { AVAILABLE_BUILTIN_AGENT_TYPES, builtinAgent } from '@/model/agent/agentAvailability';
import { AGENT_DISPLAY_NAME } from '@/model/agent/agentDisplay';

export const isInstallableBuiltinAgentType = (type: string): boolean =>
  !!builtinAgent(type)?.command;

export const getInstallableBuiltinAgents = (installed: readonly string[]): string[] =>
  AVAILABLE_BUILTIN_AGENT_TYPES.filter(
    (type) => isInstallableBuiltinAgentType(type) && !installed.includes(type),
  );

const INSTALL_PI = [
  '确认实际用来启动 Pi 的 Node.js >= 22.19.0；如果版本过低，只升级用户级运行时，不要破坏其他项目。',
  '使用 `npm install -g --ignore-scripts @earendil-works/pi-coding-agent` 安装官方包，不要改动当前项目的依赖。',
];
const INSTALL_ANY = [
  '如果没有安装，请用当前系统最稳妥的官方方式安装，并处理好 PATH、依赖、登录或首次初始化。',
];
const REPORT_STEPS = '全程用简短的步骤说明正在做什么，让我能跟上整个安装过程。';
const REPLY_CHECK =
  '接入验证：复用这台机器上已有的 Vantorel 安装，运行 vantorel agent discover，以它返回的工具类型和模型为准。' +
  '登录由我自己完成。确认我所选项目的绝对路径后，用 `vantorel agent check <工具类型> --workdir "项目绝对路径"` 发送一次可用性测试（会消耗我的模型额度）。' +
  '只有 ready=true 才表示回复通过；失败时说明原因和下一步，不要反复发送。' +
  '如果旧版本不支持，请从原来的安装来源升级，或回到 Vantorel 里测试。' +
  '不要安装第二份客户端，不要创建房间或 Agent，不要恢复主动暂停的内容，也不要停止正在运行的任务。';

/** An agent reads these prompts. They are in Chinese in every language of the app. */
const buildPrompt = (what: string, demands: string[]): string =>
  [
    `请帮我在当前这台机器上安装 ${what}，并直接执行安装，不要只给教程。`,
    '',
    '要求：',
    ...demands.map((demand, index) => `${index + 1}. ${demand}`),
    REPLY_CHECK,
  ].join('\n');

/** `type` must pass `isInstallableBuiltinAgentType`. */
export function buildAgentInstallPrompt(type: string): string {
  const command = `\`${builtinAgent(type)?.command ?? type}\``;
  return buildPrompt(`${AGENT_DISPLAY_NAME[type] ?? type} CLI`, [
    `先检查 ${command} 是否已经可用；如果已经安装，直接告诉我检查结果。`,
    ...(type === 'pi-coding-agent' ? INSTALL_PI : INSTALL_ANY),
    `安装完成后，验证 ${command} 可以运行，并告诉我版本或检查结果。`,
    REPORT_STEPS,
    '结束前提醒我回到机器列表，刷新 Agent 列表。',
  ]);
}

/** The app has another prompt for agents that are not built in: `machines/tools/MachineAgentHelp.tsx`. */
export function buildCatalogAgentInstallPrompt(agent: { name: string; website?: string }): string {
  return buildPrompt(agent.name, [
    agent.website ? `官方页面：${agent.website}` : '请从该 Agent 的官方渠道查找安装说明。',
    '只使用官方发布渠道，先检查系统和运行时要求，再完成安装、登录或初始化。',
    '验证该 Agent 可以启动，并告诉我版本或检查结果。',
    REPORT_STEPS,
    '结束前提醒我回到 Vantorel 的机器详情，刷新 Agent 列表。',
  ]);
}
