import { setupAddresses } from '@/machines/setup/setupAddresses';
import { type DesktopControlBridge, getDesktopControlBridge } from '@/platform/desktopHost/bridge';
import { openUrl } from '@/platform/openUrl';

/** Asks the host to open an address outside of the app. Returns false if the host can't. */
export async function openDesktopClientInstallGuide(
  bridge: DesktopControlBridge,
  url: string,
): Promise<boolean> {
  const answer = await bridge.app?.openExternal?.({ url });
  return !!answer?.ok;
}

/** Opens the page about installing the client by hand, in the browser if the host can't open it. */
export async function openManualInstallPage(): Promise<void> {
  const bridge = getDesktopControlBridge();
  const url = setupAddresses.VANTOREL_MANUAL_INSTALL_URL;
  const isOpen = bridge && (await openDesktopClientInstallGuide(bridge, url).catch(() => false));
  if (!isOpen) await openUrl(url);
}
