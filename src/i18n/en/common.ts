/** Words that screens of every kind share. */
export const common = {
  // Actions
  ok: 'OK',
  cancel: 'Cancel',
  confirm: 'Confirm',
  done: 'Done',
  close: 'Close',
  back: 'Back',
  more: 'More',
  retry: 'Retry',
  refresh: 'Refresh',
  save: 'Save',
  edit: 'Edit',
  delete: 'Delete',
  remove: 'Remove',
  revoke: 'Revoke',
  copy: 'Copy',
  copy_link: 'Copy link',
  paste: 'Paste',
  share: 'Share',
  send: 'Send',
  stop: 'Stop',
  collapse: 'Collapse',
  clear_search: 'Clear search',

  // States
  field_required: 'Required',
  loading: 'Loading…',
  saving: 'Saving…',
  deleting: 'Deleting…',
  copied: 'Copied',
  link_copied: 'Link Copied',
  error: 'Something went wrong',
  error_unknown: 'Unknown error',
  rename_prompt: 'Enter a new name',
  rename_saving: 'Saving…',
  rename_success: 'Renamed',
  rename_failed: 'Rename failed',

  // A change that may have been made
  failure_unconfirmed: 'It is not confirmed yet whether this was done. Check before you try again.',

  // Why something failed; also within the brackets of another text
  failure_with_reason: '{{what}} ({{reason}})',
  failure_no_answer: 'No answer arrived in time',
  failure_unreachable: 'The connection was interrupted',
  failure_signed_out: 'Your sign-in has expired. Sign in again',
  failure_forbidden: 'You do not have permission to do this',
  failure_too_often: 'Too many attempts. Try again later',
  failure_service: 'The service is temporarily unavailable. Try again later',
  failure_gone: 'It no longer exists',
  failure_no_such_file: 'The file or folder does not exist',
  failure_is_folder: 'This is a folder',
  failure_name_taken: 'A file or folder with this name already exists',
  failure_name_invalid: 'This name cannot be used',
  failure_no_space: 'There is not enough storage space',
  failure_no_space_on_machine: 'The computer is out of storage space',

  // Within another text
  attention_count: '{{count}} need attention',
  attention_count_one: '{{count}} needs attention',

  // Names
  app_name: 'Vantorel',
  unknown: 'Unknown',
  or: 'or',

  // Times
  time_just_now: 'Just now',
  time_yesterday: 'Yesterday',
  time_minutes_ago: '{{count}}m ago',
  time_hours_ago: '{{count}}h ago',
  time_days_ago: '{{count}}d ago',
} as const;
