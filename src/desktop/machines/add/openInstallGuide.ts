import { setupAddresses } from '@/machines/setup/setupAddresses';
import type { DesktopControlBridge } from '@/platform/desktopHost/bridge';
import { openUrl } from '@/platform/openUrl';

/** Asks the host to open an address outside of the app. Returns false if the host can't. */
export async function openDesktopClientInstallGuide(
  bridge: DesktopControlBridge,
  url: string,
): Promise<boolean> {
  const answer = await bridge.app?.openExternal?.({ url });
  return !!answer?.ok;
}

/** Opens the page about installing the client by hand. */
export const openManualInstallPage = () => openUrl(setupAddresses.VANTOREL_MANUAL_INSTALL_URL);
