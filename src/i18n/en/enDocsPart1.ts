/** Documentation pages, and texts of the scanner, messages, models and machines. */
export const enDocsPart1 = {
  // QR scanner
  ok: 'OK',
  scan_title: 'Scan',
  scan_hint:
    'Scan a Vantorel QR code to join a group chat, add or accept a shared machine, or confirm login',
  scan_choose_image: 'Choose QR from Photos',
  scan_photo_permission: 'Allow photo access to choose a QR code image',
  scan_image_invalid: 'No supported Vantorel QR code was found in this image',
  scan_image_failed: 'Could not read this image. Choose a clearer QR code image.',
  camera_permission_message: 'Please allow camera access to scan QR codes',
  scan_camera_unavailable: 'The camera is unavailable. You can choose a QR image from Photos.',
  scan_result_login: 'Login confirmed on new device',
  scan_result_room_access: 'Room access confirmed',
  scan_result_pair: 'Machine paired successfully',
  scan_result_share: 'Machine share accepted',
  qr_confirm_failed: 'QR confirmation failed',
  share_redeem_failed: 'Share redemption failed',

  // Delivery of a message
  msg_sending: 'Sending…',
  msg_still_sending: 'Sending…',
  msg_uncertain: 'Sending…',
  msg_queued: 'Queued',
  msg_send_failed: 'Send failed',
  msg_resend: 'Resend',
  msg_edit_queued: 'Edit',
  msg_delete_queued: 'Cancel',
  msg_editing_queued: 'Editing queued message',
  msg_edit_queued_failed: 'The message started running or could not be edited',

  // Model and reasoning effort
  model: 'Model',
  model_selector_title: 'Select Model',
  model_follow_agent: 'Follow Agent',
  model_selector_refresh: 'Refresh model list',
  model_selector_search: 'Search models',
  model_selector_no_results: 'No matching models',
  model_selector_recent: 'Recently used',
  model_selector_all: 'All models',
  model_list_empty: 'Model list not loaded. Refresh to try again.',
  reasoning_effort: 'Reasoning effort',
  model_refresh_failed: 'Failed to refresh model list',
  model_switch_failed: 'Failed to switch model',

  // Composer
  voice_optimizing_inline: 'Optimizing',
  voice_optimizing_continue: 'Optimizing. Activate to continue voice input',
  pick_image: 'Photos & Videos',
  pick_file: 'Pick File',

  // Dictation errors
  voice_permission_denied: 'Microphone permission was denied',
  voice_recording_failed: 'Unable to start recording',
  voice_processing_failed: 'Unable to refine voice draft. Please try again.',

  // Renaming a conversation or a group chat
  rename_session: 'Rename',
  rename_session_placeholder: 'Enter conversation name',
  rename_saving: 'Saving…',

  // A machine: renaming, removing, permission
  rename_machine: 'Rename',
  rename_machine_placeholder: 'Enter machine name',
  unbind_machine: 'Remove machine',
  unbind_machine_action: 'Remove',
  unbind_machine_owner_confirm:
    'Removing this machine also removes its dependent agents from their group chats. Agent profiles and chat history are kept. Agents will not automatically rejoin.',
  unbind_machine_failed: 'Failed to remove. Please try again.',
  grant_create_failed: 'Failed to create invite',
  perm_badge_view: 'View only',
  perm_badge_use: 'Can use',
  perm_badge_full: 'Full access',
  perm_badge_admin: 'Admin',

  // Settings and account
  scan_code: 'Scan',
  machines_total: '{{total}} machines',
  account_delete: 'Delete account',
  account_delete_warning:
    'Your account, personal AI conversations, machines, Agents, and synced data will be permanently removed, and you will leave every Room. Existing Room messages remain for six months and appear under “Deleted user.” This cannot be undone.',
  account_delete_confirm: 'Delete permanently?',
  account_delete_progress: 'Deleting account',
  account_delete_progress_detail:
    'Cleaning up account and device data. You will be signed out when it finishes. Do not close the app.',
  account_delete_failed: 'Could not delete account. Please try again.',
} as const;
