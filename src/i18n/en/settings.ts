/** Settings and the account. */
export const settings = {
  // General
  settings: 'Settings',
  settings_account: 'Account',
  settings_general: 'General',
  language: 'Language',
  lang_zh: '简体中文',
  lang_en: 'English',
  theme: 'Theme',
  theme_light: 'Light',
  theme_dark: 'Dark',
  theme_system: 'System',

  // Size of a conversation’s text
  chat_font_size: 'Chat text size',
  chat_font_small: 'Small',
  chat_font_medium: 'Medium (default)',
  chat_font_large: 'Large',
  chat_font_preview_event: 'Assistant joined the group.',
  chat_font_preview_question: 'Show me today’s progress.',
  chat_font_preview_author: 'AI assistant',
  chat_font_preview_answer:
    'Today’s progress is ready. Choose a comfortable text size to make every message easier to read.',
  chat_font_scope:
    'Applies to messages and composing, respects system text size, and is saved only on this device.',
  chat_font_save_failed: 'Applied, but could not save. Select a size again to retry.',

  // Profile
  profile_nickname: 'Nickname',
  profile_nickname_placeholder: 'Enter what Vantorel should call you',
  profile_nickname_unset: 'Not set',
  profile_nickname_save_failed: 'Could not save nickname. Please try again.',
  profile_avatar_choose: 'Choose photo',
  profile_avatar_save_failed: 'Could not upload this photo. Choose another image and try again.',
  profile_avatar_photo_permission: 'Photo access is required to choose a profile photo.',

  // Account
  account_security_load_failed: 'Unable to load signed-in devices. Try again later.',
  account_security_logout_confirm: 'Sign out this browser?',
  account_delete: 'Delete account',
  account_delete_warning:
    'Your account, personal AI conversations, machines, Agents, and synced data will be permanently removed, and you will leave every Room. Existing Room messages remain for six months and appear under “Deleted user.” This cannot be undone.',
  account_delete_progress: 'Deleting account',
  account_delete_progress_detail:
    'Cleaning up account and device data. You will be signed out when it finishes. Do not close the app.',
  account_delete_confirm: 'Delete permanently?',
  account_delete_failed: 'Could not delete account. Please try again.',
  account_delete_unknown:
    'The service has not confirmed the deletion. If your account is deleted, you will be signed out. Otherwise, try again in a few minutes.',
  logout: 'Logout',
  logout_deletes_drafts: 'Drafts and unsent messages on this device will be deleted.',

  // Signed-in devices
  devices_title: 'Signed-in Devices',
  devices_count: '{{count}}',
  devices_empty_hint: 'No other signed-in devices',
  device_name_ios: 'iOS App',
  device_name_android: 'Android App',
  device_name_mobile_browser: 'Mobile Browser',
  device_name_desktop_browser: 'Desktop Browser',
  device_name_mac_desktop: 'Mac Desktop',
  device_name_windows_desktop: 'Windows Desktop',
  device_name_desktop_app: 'Desktop App',
  device_current: 'Current',
  device_revoke: 'Sign Out',
  device_revoke_confirm: 'Sign out this device?',
  device_revoke_confirm_desc:
    'This device will be disconnected immediately and will need to sign in again',
  device_revoke_failed: 'Operation failed',
  device_revoked: 'Device signed out',

  // Updating the app
  app_version: 'App Version',
  app_update_check: 'Check for Updates',
  app_update_checking: 'Checking…',
  app_update_open_store: 'Open App Store',
  app_update_open_failed: 'The update page could not be opened. Try again later.',
  app_update_download_android: 'Download Official APK',
  app_update_restart: 'Restart Now',
  app_update_restart_required: 'Restart to Apply',
  app_update_required: 'Update Required',
  app_update_preparing: 'Preparing Update',
  app_update_available: 'Update Available',
  app_update_latest_version: 'the latest version',
  app_update_message_native_required:
    'This app version is no longer compatible. Update to {{version}} to continue.',
  app_update_message_native_available_android:
    'App version {{version}} is available. Install it from the official download page.',
  app_update_message_compatibility_ready:
    'A compatibility update is ready. Restart the app to continue.',
  app_update_message_compatibility_preparing:
    'This version cannot connect. Checking and preparing a compatible update.',
  app_update_message_unsupported:
    'Current version: {{version}}. In-app updates are unavailable in this environment.',
  app_update_message_checking: 'Checking for updates…',
  app_update_message_ota_available:
    'Version {{version}} is available and is downloading in the background.',
  app_update_message_downloading: 'Downloading in the background: {{percent}}%.',
  app_update_message_downloaded: 'The update is ready and will apply the next time the app starts.',
  app_update_message_latest: 'Version {{version}} is up to date.',
  app_update_message_error: 'The update check failed. The app will retry later.',
  app_update_message_idle:
    'Current version: {{version}}. The app checks for updates in the background.',
  app_update_message_native_check_failed:
    'The app is current, but the installer release could not be checked.',

  // Contact
  contact_join_room: 'Join the Vantorel official group',
  contact_join_failed:
    'Unable to join. Check your connection and try again, or contact us on WeCom.',
  contact_joining: 'Joining…',
  contact_save_permission: 'Allow photo library access and try again.',
  contact_save_failed: 'Unable to save. Please try again.',
  contact_or: 'or',
  contact_wechat: 'Add us on WeChat',
} as const;
