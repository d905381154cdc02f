import { singleFlight } from '@/model/async/singleFlight';
import { randomUUID } from '@/platform/crypto';
import { getItem, setItem } from '@/platform/keyValue';
import { retryStorage } from '@/service/http/retryStorage';

/** How the service lists this device among the account's sign-ins. */
export interface AuthDeviceMetadata {
  platform: 'android';
  deviceName: string;
  installationId: string;
}

const STORAGE_KEY = 'vantorel:installationId';
const RETRY_PAUSES_MS = [20, 40];
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

let hydrated: string | null = null;
/** Made but not yet on disk; a later try must not make another. */
let candidate: string | null = null;

const hydrate = singleFlight(async (): Promise<string> => {
  const stored = await retryStorage(() => getItem(STORAGE_KEY), RETRY_PAUSES_MS);
  if (stored && UUID.test(stored)) {
    hydrated = stored;
  } else {
    const id = candidate ?? randomUUID();
    candidate = id;
    await retryStorage(() => setItem(STORAGE_KEY, id), RETRY_PAUSES_MS);
    hydrated = id;
  }
  candidate = null;
  return hydrated;
});

/** The id of this installation of the app. It is made once and outlives every sign-out. */
export async function hydrateInstallationId(): Promise<string> {
  return hydrated ?? hydrate();
}

export function getHydratedInstallationId(): string | null {
  return hydrated;
}

export function deviceNameLabel(): string {
  return 'Android App';
}

export async function getAuthDeviceMetadata(): Promise<AuthDeviceMetadata> {
  return {
    platform: 'android',
    deviceName: deviceNameLabel(),
    installationId: await hydrateInstallationId(),
  };
}
