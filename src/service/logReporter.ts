import { initLogReporter, reportLog } from '@/model/relay/logReport';
import { getServerUrl } from '@/service/http/serverAddress';
import { devicePlatform } from '@/service/sign-in/installation';

export { reportLog };

/**
 * The address for logs ends with "/api", unless the service runs on this computer. This differs from
 * `apiBaseUrl`, which leaves out "/api" in the whole private network.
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
