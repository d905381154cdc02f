import { getServerUrl } from '@/service/http/serverAddress';
import { getRelayWsBase } from '@/sync/relay/connection/relayUrl';

/**
 * The address of a voice socket. It contains the access token, so never log it. On a private network the
 * path begins with "/api", unlike that of the HTTP API.
 */
export function voiceSocketUrl(path: string, token: string, serverUrl = getServerUrl()): string {
  const { hostname } = new URL(serverUrl);
  const prefix = hostname === 'localhost' || hostname === '127.0.0.1' ? '' : '/api';
  return `${getRelayWsBase(serverUrl)}${prefix}${path}?token=${encodeURIComponent(token)}`;
}
