import { getDesktopFacet } from '@/platform/desktopHost/bridge';

const VERSION = /^\d+\.\d+\.\d+(?:-[a-z\d.-]+)?(?:\+[a-z\d.-]+)?$/i;

/** The newest release of the machines' client, as the host finds it now. */
export async function fetchDesktopCliVersion(): Promise<string> {
  const facet = getDesktopFacet('app', ['getLatestCliVersion']);
  if (!facet) throw new Error('Desktop CLI release bridge is unavailable');
  const answer = await facet.getLatestCliVersion();
  if (answer?.ok !== true || !answer.value) throw new Error('Desktop CLI release lookup failed');
  const { version } = answer.value;
  if (typeof version !== 'string' || version.length > 128 || !VERSION.test(version)) {
    throw new Error('Desktop CLI release response is invalid');
  }
  return version;
}
