import { useEffect, useState } from 'react';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { alert } from '@/platform/dialogs';
import { pickDocuments, pickMedia } from '@/platform/pickers';
import { accountRuntime } from '@/sync/account/accountRuntime';
import {
  cacheImageAttachmentPreview,
  cacheLocalImageAttachmentPreview,
} from '@/sync/previews/attachmentPreviews';
import { type ChatUploadPorts, type ChatUploads, createChatUploads } from './chatUploads';

const phonePorts: ChatUploadPorts = {
  send: (machineId, { method, params }, responseTimeoutMs) =>
    accountRuntime.requestMachine(machineId, method, params, {
      connectTimeoutMs: 15_000,
      responseTimeoutMs,
    }),
  isOnline: (machineId) =>
    useMachinesStore.getState().machines.some(({ id, online }) => id === machineId && online),
  alert,
  pickDocuments,
  pickMedia: () => pickMedia({ quality: 0.85 }),
  makeThumbnail: cacheLocalImageAttachmentPreview,
  keepThumbnail: cacheImageAttachmentPreview,
};

interface Place {
  machineId: string | null | undefined;
  workDir: string;
  enabled?: boolean;
}

/** One model for the life of the screen. Whoever draws its tasks follows it with `useModelState`. */
export function useChatUploads({ machineId, workDir, enabled = true }: Place): ChatUploads {
  const [uploads] = useState(() => createChatUploads(phonePorts));
  const daemonInstallationId = useMachinesStore(
    ({ machines }) => machines.find(({ id }) => id === machineId)?.daemonInstallationId,
  );
  useEffect(
    () => uploads.aimAt({ machineId, daemonInstallationId, workDir, enabled }),
    [uploads, machineId, daemonInstallationId, workDir, enabled],
  );
  return uploads;
}
