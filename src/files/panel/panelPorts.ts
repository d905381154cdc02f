import type { TFunction } from 'i18next';
import type { MachineSend } from '@/files/transfer/machineSend';
import { i18n } from '@/i18n/setup';
import { describeFailure } from '@/model/failure/describeFailure';
import { isMachineAway } from '@/model/machine/machineAnswer';

/** The one line under the panel's header. It stays until the next operation replaces it. */
export interface DownloadNotice {
  type: 'info' | 'success' | 'error';
  message: string;
}

/** What the parts of the file panel share. */
export interface PanelPorts {
  send: MachineSend;
  t: TFunction;
  setNotice(notice: DownloadNotice | null): void;
}

/** Empty for a failure that has no text. */
export const reasonOf = (error: unknown): string =>
  isMachineAway(error) ? i18n.t('machine_offline_error') : describeFailure(error);
