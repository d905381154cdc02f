import {
  type DesktopControlStateKey,
  type DesktopControlStateOptions,
  getDesktopControlStateKey,
  isServiceRunning,
} from '@/desktop/machines/thisComputer/localService';
import { describeFailure } from '@/i18n/describeFailure';
import type { DesktopControlStatus } from '@/platform/desktopHost/bridge';

// The machine's page uses only `getDesktopConnectorSourceLabel`. Its texts about the state of the service are in
// `DesktopLocalMachineServiceSection.tsx`.

type Status = DesktopControlStatus | null | undefined;

const LABELS: Record<DesktopControlStateKey, string> = {
  connected: '已在线',
  'setup-running': '正在配置',
  'missing-connector': '需要安装',
  unpaired: '需要配对',
  incompatible: 'Client 版本不兼容',
  'unsupported-source': 'Client 来源不受支持',
  'service-running': '服务运行中',
  paused: '已关闭',
  stopped: '未运行',
  error: '需要处理',
  loading: '检测中',
};

/** The texts in this file are Chinese in every language of the app. */
export const getDesktopControlLabel = (
  status: Status,
  options: DesktopControlStateOptions = {},
): string => (options.unavailable ? '未连接' : LABELS[getDesktopControlStateKey(status, options)]);

export function getDesktopControlDescription(
  status: Status,
  options: DesktopControlStateOptions = {},
): string {
  if (options.unavailable) return '当前环境不支持管理本机 Client';
  if (options.setupRunning) return '正在连接并配置独立 Vantorel Client';
  if (options.connectorMissing) {
    return '尚未安装独立 Vantorel Client。本机执行暂不可用，账号、群聊和远端机器功能仍可继续使用。';
  }
  if (!status) return '正在检查这台电脑的连接状态…';
  const key = getDesktopControlStateKey(status, options);
  if (key === 'unsupported-source') {
    return '检测到历史或未知来源的 Client。Desktop 不会停止、接管或迁移它，请单独安装当前独立 Client。';
  }
  if (key === 'incompatible') {
    return '已安装的独立 Client 版本不兼容。请按 Client 自身的升级流程更新后重新检查。';
  }
  if (status.error) return describeFailure(status.error, LABELS.error);
  if (status.paired === false) {
    return '这台电脑还没有绑定到当前账号。点击后会在后台自动完成配对。';
  }
  const isRunning = isServiceRunning(status);
  if (status.remoteAccessDisabled) {
    return isRunning ? LABELS[key] : '远程访问已关闭，手机和网页暂时不能连接这台电脑';
  }
  if (options.serverOnline) return '服务器已确认这台电脑在线，手机和网页可以远程使用本机 Agent';
  if (isRunning) {
    return options.serverMachineKnown === false
      ? '本机服务正在运行，但还没有在服务器机器列表中确认这台电脑'
      : '本机服务正在运行，但服务器尚未确认在线。可关闭后重新开启远程访问';
  }
  return status.stale ? '本机服务未运行，可以重新开启远程访问' : '手机和网页暂时不能连接这台电脑';
}

export function getDesktopControlTone(
  status: Status,
  options: DesktopControlStateOptions = {},
): 'neutral' | 'warning' | 'error' | 'success' {
  if (options.unavailable || !status) return 'neutral';
  if (options.setupRunning || options.connectorMissing) return 'warning';
  const key = getDesktopControlStateKey(status, options);
  if (key === 'incompatible' || key === 'unsupported-source' || key === 'error') return 'error';
  if (status.remoteAccessDisabled) return 'warning';
  return options.serverOnline || isServiceRunning(status) ? 'success' : 'warning';
}

export function getDesktopConnectorSourceLabel(
  status: Status,
  source: { kind: string } | null,
): string {
  const version = status?.cliVersion ? ` · ${status.cliVersion}` : '';
  if (status?.launcher === 'desktop-managed') return `不受支持的旧版 Client${version}`;
  if (status?.launcher === 'global-cli' || source?.kind === 'global-cli') {
    return `独立 Client${version}`;
  }
  return status?.launcher === 'unknown' ? '未知来源 Client' : '未安装独立 Client';
}

const PLATFORMS = new Map([
  ['darwin', 'macOS'],
  ['win32', 'Windows'],
  ['linux', 'Linux'],
]);

/** The names of operating systems on the screens come from `machines/machineOsLabel.ts`. */
export const getPlatformLabel = (platform: string): string => PLATFORMS.get(platform) ?? '桌面端';
