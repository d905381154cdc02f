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
  loading: 'Loading…',
  saving: 'Saving…',
  copied: 'Copied',
  link_copied: 'Link Copied',
  error: 'Something went wrong',
  error_unknown: 'Unknown error',
  rename_prompt: 'Enter a new name',
  rename_saving: 'Saving…',
  rename_success: 'Renamed',
  rename_failed: 'Rename failed',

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
