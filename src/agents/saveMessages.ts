import type { PlainMessageKey } from '@/i18n/keys';
import { errorMessage } from '@/model/failure/errorMessage';
import { tellsOfNoAnswer } from '@/model/failure/noAnswer';
import { failureKey, isUnconfirmed } from '@/model/failure/unconfirmedChange';

/** Codes that the text of an error may contain. If there are several, the first in this list counts. */
const CODES = [
  'server_upgrade_required',
  'cleanup_failed',
  'invalid_configuration',
  'workdir_not_found',
  'workdir_not_directory',
  'workdir_unavailable',
  'workdir_invalid',
  'runtime_unavailable',
  'runtime_auth_required',
  'manager_unavailable',
  'model_unavailable',
  'quota_exceeded',
  'network_failed',
  'start_failed',
  'response_timeout',
  'response_mismatch',
  'response_failed',
] as const;

// The machine's daemon is too old to test agents.
const METHOD_UNKNOWN = /unknown method|agent\.workspace\.validate/i;

/** The message after a successful save. */
export const savedMessageKey = (restartsConversations: boolean) =>
  restartsConversations ? 'agents_saved_restarting_conversations' : 'agents_saved';

/** The error of a save that has sent nothing, because the agent's newest settings could not be read. */
export const SETTINGS_UNREAD = 'agent_settings_unread';

/** The message after a failed save. */
export const saveFailureKey = (error: unknown) =>
  errorMessage(error) === SETTINGS_UNREAD
    ? 'agents_save_unread'
    : failureKey(error, 'agents_save_failed');

/** The message after a failed test, creation or save. */
export function agentValidationMessageKey(
  failure: unknown,
  fallback: PlainMessageKey = 'agents_create_failed',
): PlainMessageKey {
  if (isUnconfirmed(failure)) return 'failure_unconfirmed';
  const text = errorMessage(failure);
  if (METHOD_UNKNOWN.test(text)) return 'agents_validation_upgrade_required';
  const code = CODES.find((name) => text.includes(`agent_validation_${name}`));
  if (code) return `agents_validation_${code}`;
  return tellsOfNoAnswer(text) ? 'agents_validation_machine_unreachable' : fallback;
}
