import type { ProjectFsRejection } from './projectFsProtocol';

export class ProjectFsClientError extends Error {
  override readonly name = 'ProjectFsClientError';
  readonly code: string;

  constructor(readonly detail: ProjectFsRejection) {
    super(`project_fs_${detail.code}`);
    this.code = detail.code;
  }
}

const final = (code: string, requiredAction = 'none'): ProjectFsRejection => ({
  code,
  retryable: false,
  requiredAction,
});
const retryable = (code: string): ProjectFsRejection => ({
  code,
  retryable: true,
  requiredAction: 'retry',
});

export const UNAVAILABLE = final('unavailable');
export const PERMISSION_DENIED = final('permission_denied');
export const PROTOCOL_ERROR = final('protocol_error', 'upgrade_daemon');
export const READ_TOO_LARGE = final('read_too_large');
/** The project has no file or folder with this path. */
export const ENTRY_NOT_FOUND = final('entry_not_found');
export const MACHINE_OFFLINE = retryable('machine_offline');
export const FILE_CHANGED = retryable('file_changed');
const IO_ERROR = retryable('io_error');

const STALE = final('stale');
export const staleRequest = () => new ProjectFsClientError(STALE);

/** Whether a request has failed only because its answer was no longer needed. Don't show such a failure. */
export const isStaleRequest = (error: unknown): boolean =>
  error instanceof ProjectFsClientError && error.detail === STALE;

export const rejectionOf = (error: unknown): ProjectFsRejection =>
  error instanceof ProjectFsClientError ? error.detail : IO_ERROR;
