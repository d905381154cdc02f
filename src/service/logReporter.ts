import { initLogReporter, reportLog } from '@/model/relay/logReport';
import { getServerUrl } from '@/service/http/serverAddress';
import { devicePlatform } from '@/service/sign-in/installation';

export { reportLog };

/**
 * The address for logs has no "/api" only if the service runs on this computer. For the HTTP API (see
 * `apiBaseUrl`), that is so in the whole private network.
 */
function getLogBaseUrl(): string {
  const url = getServerUrl();
  const isLocal = url.startsWith('http://localhost') || url.startsWith('http://127.0.0.1');
  return isLocal ? url : `${url}/api`;
}

export function initAppLogReporter(): void {
  initLogReporter(getLogBaseUrl, {
    source: 'app',
    type: 'internal',
    metadata: { platform: devicePlatform() },
  });
}
