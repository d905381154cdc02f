import { initLogReporter, reportLog } from '@/model/relay/logReport';
import { getServerUrl } from '@/service/http/serverAddress';
import { devicePlatform } from '@/service/sign-in/installation';

export { reportLog };

/** Unlike the HTTP API, logs skip the "/api" prefix only for a service on this very machine. */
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
