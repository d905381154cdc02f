import { getServerUrl } from '@/service/http/serverAddress';
import { getRelayWsBase } from '@/sync/relay/connection/relayUrl';

/**
 * The address of a voice socket. It contains the access token, so never log it. The path begins with "/api",
 * except on this computer. The HTTP API has no "/api" on a whole private network.
 */
export function voiceSocketUrl(path: string, token: string, serverUrl = getServerUrl()): string {
  const { hostname } = new URL(serverUrl);
  const prefix = hostname === 'localhost' || hostname === '127.0.0.1' ? '' : '/api';
  return `${getRelayWsBase(serverUrl)}${prefix}${path}?token=${encodeURIComponent(token)}`;
}
