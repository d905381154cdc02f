import { downloadRemoteFile, downloadRemoteFolder } from '@/files/transfer/downloadRemoteFile';
import type { OnProgress } from '@/files/transfer/fileRequests';
import { saveByMediaType } from '@/files/transfer/saveByMediaType';
import type { NativeSaveResult } from '@/files/transfer/saveToDevice';
import type { Attachment } from '@/model/message/attachment';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { accessTo } from '@/sync/account/machineAccess';

/** Saves a file or, as a zip, a folder from a session's machine. Throws if the machine is offline. */
export async function downloadChatAttachment(request: {
  machineId: string | null | undefined;
  attachment: Attachment;
  rootPath?: string;
  onProgress?: OnProgress;
}): Promise<NativeSaveResult> {
  const { machineId, attachment, rootPath, onProgress } = request;
  if (!machineId) throw new Error('Machine is offline');
  const { send } = accessTo(() => machineId, accountRuntime, { waitUntilReady: false });
  const download = { send, save: saveByMediaType, onProgress };
  return attachment.kind === 'folder'
    ? downloadRemoteFolder(attachment, download)
    : downloadRemoteFile({ ...attachment, rootPath }, download);
}
