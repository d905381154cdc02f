export const SAVE_NOTICES = {
  library: { key: 'media_saved_to_library', tone: 'success' },
  'permission-denied': { key: 'media_save_permission_denied', tone: 'error' },
  downloads: { key: 'download_saved_to_downloads', tone: 'success' },
  share: { key: 'download_opened_save_sheet', tone: 'info' },
  failed: { key: 'download_failed', tone: 'error' },
} as const;
