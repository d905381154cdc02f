import { getItem, setItem } from '@/platform/keyValue';
import { withDeadline } from '@/service/http/requestDeadline';
import {
  FORMER_SERVER_HOST,
  PUBLIC_SITE_URL,
  SERVER_IS_GIVEN,
  SERVERS,
  WEB_APP_URL,
} from '@/service/settings';

/** The stored address of the service, and when it was found. */
export interface ServerConfig {
  /** Scheme and host, without "/api". */
  resolvedUrl: string;
  region: string;
  detectedAt: number;
  source: string;
}

const STORAGE_KEY = 'vantorel:server';
const VALID_FOR_MS = 7 * 24 * 60 * 60 * 1000;
const PROBE_TIMEOUT_MS = 3000;

let current: ServerConfig | null = null;
const loaded = load();

async function load(): Promise<void> {
  // An earlier build may have stored the address of another service, which may not exist any more.
  if (SERVER_IS_GIVEN) return;
  try {
    const text = await getItem(STORAGE_KEY);
    const stored = text ? (JSON.parse(text) as Partial<ServerConfig> | null) : null;
    if (typeof stored?.resolvedUrl !== 'string' || !stored.resolvedUrl || !stored.region) return;
    current = moveFromFormerHost(stored as ServerConfig);
  } catch {
    // Without a record, the built-in address is used.
  }
}

function moveFromFormerHost(config: ServerConfig): ServerConfig {
  if (!config.resolvedUrl.includes(FORMER_SERVER_HOST)) return config;
  return { ...config, resolvedUrl: SERVERS.cn.url, region: 'cn' };
}

/** Resolves when the stored address was read. That happens once, at the start of the app. */
export function loadServerConfig(): Promise<void> {
  return loaded;
}

export function getServerUrl(): string {
  return current?.resolvedUrl ?? SERVERS.cn.url;
}

/**
 * The address of a public page of the service. Don't keep it in a constant: the address of the service
 * may change after the start.
 */
export const publicAddress = (path: string): string => getServerUrl().replace(/\/+$/, '') + path;

export function getPublicSiteUrl(): string {
  return PUBLIC_SITE_URL;
}

export const siteAddress = (path: string): string => PUBLIC_SITE_URL.replace(/\/+$/, '') + path;

export function getWebAppUrl(): string {
  return WEB_APP_URL;
}

export function getDocsUrl(): string {
  return publicAddress('/docs');
}

export function getDetectedRegion(): string {
  return current?.region ?? 'cn';
}

/** Whether this page is on the web app's own host. Always false, because this code runs on a phone. */
export function isCanonicalWebAppHost(): boolean {
  return false;
}

/**
 * Stores the built-in address if a server answers there. Does nothing if an address was stored within the
 * last week.
 */
export async function ensureDetected(): Promise<void> {
  await loaded;
  if (SERVER_IS_GIVEN) return;
  if (current && Date.now() - current.detectedAt < VALID_FOR_MS) return;
  const { url } = SERVERS.cn;
  if (!(await isReachable(url))) return;
  current = { resolvedUrl: url, region: 'cn', detectedAt: Date.now(), source: 'timezone' };
  await setItem(STORAGE_KEY, JSON.stringify(current));
}

/** Whether a server answers, with whatever status. */
async function isReachable(url: string): Promise<boolean> {
  try {
    await withDeadline(PROBE_TIMEOUT_MS, null, (signal) => fetch(`${url}/health`, { signal }));
    return true;
  } catch {
    return false;
  }
}
