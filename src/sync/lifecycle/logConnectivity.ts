import { reportLog } from '@/model/relay/logReport';
import type { RelayConnectivityEvent } from '@/model/relay/relayConnectivity';
import { appInfo } from '@/platform/appInfo';
import { getAppActivity } from '@/platform/appState';
import { devicePlatform } from '@/service/sign-in/installation';

/** Leaves out the relay's address, because it contains the access token. */
export function logConnectivity(
  { name, durationMs, snapshot }: RelayConnectivityEvent,
  networkOnline: boolean | null,
): void {
  const { reason, closeCode, retryable, retryAttempt, connectionId } = snapshot;
  const level = name === 'relay_recovery_failed' ? 'warn' : 'info';
  const metadata = {
    platform: devicePlatform(),
    shellVersion: appInfo.version,
    nativeBuild: appInfo.build,
    updateId: null,
    reason,
    closeCode,
    retryable,
    retryAttempt,
    connectionId,
    appState: getAppActivity(),
    networkOnline,
  };
  reportLog({ level, type: 'ws', wsEvent: name, durationMs, metadata });
  const record = { event: name, durationMs: durationMs ?? null, ...metadata };
  console[level]('[relay:connectivity]', JSON.stringify(record));
}
