import type { TFunction } from 'i18next';
import type { MachineAccess } from '@/sync/account/machineAccess';

/** A message in the line under the panel's header. It stays until the next operation replaces it. */
export interface DownloadNotice {
  type: 'info' | 'success' | 'error';
  message: string;
}

export interface PanelPorts extends MachineAccess {
  t: TFunction;
  setNotice(notice: DownloadNotice | null): void;
}
