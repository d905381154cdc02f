import { getServerUrl } from '@/service/http/serverAddress';
import { getRelayWsBase } from '@/sync/relay/connection/relayUrl';

/**
 * The address of a voice socket; it holds the access token, so never log it. Unlike the HTTP API,
 * these sockets lie below "/api" on a private network too.
 */
export function voiceSocketUrl(path: string, token: string, serverUrl = getServerUrl()): string {
  const { hostname } = new URL(serverUrl);
  const prefix = hostname === 'localhost' || hostname === '127.0.0.1' ? '' : '/api';
  return `${getRelayWsBase(serverUrl)}${prefix}${path}?token=${encodeURIComponent(token)}`;
}
