import { onTestFinished } from 'vitest';
import { writeFiles } from '../../local-service/demo/demoFiles';
import { startLocalService } from '../../local-service/server';

/**
 * Starts a service with the demo account and these additional files. The service is closed after the test.
 */
export async function serviceWithFiles(files: Record<string, string | Uint8Array> = {}) {
  const service = await startLocalService({ demo: true, control: true });
  onTestFinished(service.close);
  await writeFiles(service.folder, files);
  return service;
}

export const previewPath = (params: Record<string, string>) =>
  `/chat/sess_signups/preview?${new URLSearchParams(params)}`;
