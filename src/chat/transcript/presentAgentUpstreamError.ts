import type { TFunction } from 'i18next';
import { isRecord } from '@/model/value/isRecord';

const LONGEST = 2000;
const STATUS_AND_BODY = /^(\d{3}):\s*(\{.*\})$/s;

/** An answer that is nothing but the error of the model's service, as one sentence. */
export function presentAgentUpstreamError(content: string, t: TFunction): string {
  const [, status, json] =
    (content.length <= LONGEST && STATUS_AND_BODY.exec(content.trim())) || [];
  if (!status || !json) return content;
  try {
    const body = JSON.parse(json);
    const error: unknown = body.error ?? body;
    const isUpstream =
      isRecord(error) && error.type === 'upstream_error' && typeof error.message === 'string';
    return isUpstream ? t('agent_upstream_unavailable', { status }) : content;
  } catch {
    return content;
  }
}
