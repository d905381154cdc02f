import { PUBLIC_SITE_URL } from '@/service/settings';

/** The desktop’s own frame and settings, and what its screens say differently. */
export const desktop = {
  // Window and sidebar
  desktop_scroll_more: 'Scroll down for more',
  desktop_split_resize: 'Resize panes',
  desktop_sidebar_resize: 'Resize sidebar',
  desktop_show_navigation: 'Show navigation',
  desktop_hide_navigation: 'Hide navigation',
  desktop_dialog_busy: 'Operation in progress. Please wait…',

  // Signing in
  desktop_login_subtitle: 'Connect to your machines, projects, and group chats',
  desktop_login_continue_room: 'After signing in, continue to the original group chat',
  desktop_login_continue_machine_invite:
    'After signing in, continue reviewing this machine-sharing invitation',
  desktop_login_continue_authorization:
    'After signing in, continue reviewing this device authorization',
  desktop_login_credential_commit_failed:
    'Unable to save your sign-in securely. Unlock the system credential store and try again.',
  desktop_auth_recovery_unavailable_title: 'Unable to restore your session',
  desktop_auth_recovery_unavailable_body:
    'Unlock the system credential store, then retry. Your local data and saved sign-in remain untouched.',
  desktop_auth_recovery_corrupt_title: 'Sign in again',
  desktop_auth_recovery_corrupt_body:
    'The saved sign-in can no longer be used. Verify your phone number again to securely restore this account.',
  desktop_auth_recovery_retry: 'Retry account recovery',
  desktop_auth_recovery_retrying: 'Retrying…',
  desktop_auth_recovery_sign_in_again: 'Sign in again',
  desktop_auth_access_revoked_title: 'Sign-in access was revoked on this device',
  desktop_auth_access_revoked_body:
    'Private content has been removed from this view. Verify your phone number again to continue.',
  desktop_auth_session_expired_title: 'Your session expired',
  desktop_auth_session_expired_body:
    'Your local work was not deleted. Sign in again to restore the work you can still access.',
  desktop_first_use_title: 'No machines connected yet',
  desktop_first_use_body:
    'Add this computer or a remote machine to start project work. You can also browse and join group chats first.',
  desktop_first_use_browse_rooms: 'Browse group chats first',

  // Projects and conversations
  desktop_create_project_machine: 'Machine',
  desktop_create_project_work_dir: 'Working directory',
  desktop_create_project_name_hint: 'The project name is derived from the working directory',
  desktop_session_unavailable:
    'This conversation is unavailable. It may have been removed or not yet synced.',
  desktop_composer_sending: 'Sending…',
  desktop_composer_wait_upload: 'Wait for attachments to finish uploading',
  desktop_composer_enter_message: 'Enter a message or add an attachment to send',
  desktop_file_download: 'Download',
  desktop_file_scope_hint: 'Local and remote file paths remain clearly distinguished',
  desktop_file_preview_failed:
    'Unable to open this file. Check that it still exists and its machine is available, then retry.',
  desktop_show_in_folder: 'Show in folder',
  desktop_reveal_in_browser:
    'A browser cannot open folders. The file is in the browser’s list of downloads.',

  // Rooms and agents
  desktop_room_entry_identity_as: 'Join as yourself: {{name}}',
  desktop_room_entry_offline:
    'You are offline. Reconnect and try again; no group chat was created or joined.',
  desktop_room_entry_cancel_request: 'Cancel request',
  desktop_room_entry_cancel_failed: 'Could not cancel the request',
  desktop_room_entry_cancel_from_list:
    'You can review the current request under Pending in the group chat list.',
  desktop_room_entry_cancelled_title: 'Request cancelled',
  desktop_room_entry_cancelled_body:
    'You have not joined this group chat. You can use a new invitation to request again.',
  desktop_room_entry_approved_title: 'You have joined the group chat',
  desktop_room_entry_approved_body: 'The request was approved before it could be cancelled.',
  desktop_room_review_confirm: '{{decision}} the join request from “{{name}}”?',
  desktop_room_mention_hint: 'Up/Down to choose · Enter to confirm · Esc to close',
  desktop_room_public_send_target: 'Send to “{{name}}” · visible to every member',
  desktop_room_file_kind:
    'Use “Photos & Videos” for photos and videos, and “Pick File” for other files',
  desktop_room_offline_unavailable:
    'You are offline. The group chat will reload after reconnecting.',
  desktop_agent_relationship_unavailable: 'This Agent no longer participates in this group.',
  desktop_agent_return_to_overview: 'Back to Agent details',

  // Machines
  desktop_machine_summary: '{{total}} machines · {{online}} online',
  desktop_machine_summary_one: '1 machine · {{online}} online',
  desktop_machine_summary_compact: '{{online}}/{{total}} online',
  desktop_machine_offline_compact: 'Machines offline',
  desktop_machine_offline_tooltip: 'Machines are offline. Agents are unavailable.',
  desktop_machine_local: 'This Mac',
  desktop_machine_this_computer: 'This computer',
  desktop_machine_remote: 'Remote',
  desktop_machine_tools: 'Runtime tools',
  desktop_machine_projects: 'Projects',
  desktop_machine_projects_count: '{{count}} projects',
  desktop_machine_projects_count_one: '{{count}} project',
  desktop_machine_projects_count_other: '{{count}} projects',
  desktop_machine_view_all: 'View all',
  desktop_machine_no_tools: 'No runtime tools detected',
  desktop_machine_no_projects: 'No projects on this machine',
  desktop_machine_client_version_title: 'Vantorel Client',
  desktop_machine_update_with_desktop:
    'This Client updates with Vantorel Desktop in Settings → Version & Updates. No separate CLI upgrade is needed.',
  desktop_machine_update_owner_unknown:
    'The local Client update method is not confirmed. Check the local service or run diagnostics.',
  desktop_machine_upgrade_manual_description:
    'You can also run this in the target machine’s terminal:',
  desktop_add_machine_step_pair_body:
    'Enter the vt- pairing code shown on the target computer, or paste a machine-share invitation link.',
  desktop_add_machine_invalid: 'Enter a valid vt- pairing code or machine-share invitation link.',
  desktop_add_machine_pair_unavailable:
    'This pairing code is invalid or expired. Get a new pairing code on the target computer.',
  desktop_add_machine_connection_failed:
    'Could not reach the service. Check your network and retry; your pairing code is preserved.',
  desktop_add_machine_refresh_failed:
    'Pairing completed, but the machine list could not be loaded. Retry loading the list without submitting the pairing code again.',

  // This computer
  desktop_local_section_title: 'Local machine',
  desktop_local_running: 'Remote access is on',
  desktop_local_stopped: 'Remote access is off',
  desktop_local_stop_access: 'Turn off remote access',
  desktop_local_start_access: 'Turn on remote access',
  desktop_local_resume_access: 'Resume remote access',
  desktop_local_resume_help:
    'This computer remains paused. Resume explicitly here, or run vantorel start in its terminal.',
  desktop_local_export_log: 'Export logs',
  desktop_local_diagnostics: 'Runtime diagnostics',
  desktop_local_runtime_source: 'Runtime source: {{source}}',
  desktop_local_app_version: 'Desktop version: {{version}}',
  desktop_local_detecting: 'Detecting',
  desktop_local_action_failed: 'Local action failed',
  desktop_local_pause_incomplete:
    'Remote access could not be fully turned off. The local service is still running; check diagnostics and retry.',
  desktop_client_missing_title: 'Install the independent Vantorel Client',
  desktop_client_missing_body:
    'Desktop can still use your account, rooms and remote machines. Install and pair Client separately for this user before running AI on this computer. Desktop does not install Client, Node.js or third-party AI tools.',
  desktop_client_copy_for_ai: 'Copy requirements for AI',
  desktop_client_manual_install: 'View manual setup',
  desktop_client_recheck: 'Check again',
  desktop_client_action_failed: `That did not work. Try again, or open the installation guide directly: ${PUBLIC_SITE_URL}/install.md`,
  desktop_client_install_prompt: `Open ${PUBLIC_SITE_URL}/install.md and follow it to install or reuse the Vantorel CLI and the official Vantorel Skill for the current user. First run vantorel --version and vantorel status --json; if the installation already works, do not install it again. If Node.js, npm, permissions, PATH, network access or pairing is missing, explain the exact issue and follow the official steps. Ask for my confirmation before installing, signing in, pairing or resuming a pause that I set. Do not install or sign in to other AI tools, and do not modify project files. Finally, verify that the CLI is paired and running and that a fresh conversation discovers the Skill, then tell me that this machine is ready to use in Vantorel.`,

  // Settings
  desktop_settings_version_updates: 'Version & Updates',

  // Updates
  desktop_update_intro: 'See the installed version, and download and install a new one.',
  desktop_update_current: 'You have the latest version',
  desktop_update_check: 'Check for Updates',
  desktop_update_checking: 'Checking for updates…',
  desktop_update_available: 'New version available',
  desktop_update_download: 'Download Update',
  desktop_update_progress: '{{percent}}% downloaded. You can keep working meanwhile.',
  desktop_update_ready: 'The update is downloaded and will be installed after a restart',
  desktop_update_on_quit: 'Install on Quit',
  desktop_update_on_quit_scheduled: 'The update will be installed when you quit Vantorel',
  desktop_update_restart: 'Restart and Install',
  desktop_update_restart_confirm: 'Restart and install the update now?',
  desktop_update_later: 'Later',
  desktop_update_failed: 'The update failed. Try again.',
  desktop_update_retry: 'Retry Update',
  desktop_update_runtime_note:
    'Updating Vantorel does not interrupt the Agents running on this computer.',
  desktop_sidebar_update_download: 'Download update',
  desktop_sidebar_update_downloading: 'Downloading {{percent}}%',
  desktop_sidebar_update_ready: 'Update ready',
  desktop_sidebar_update_failed: 'Update download failed. Try again.',
} as const;
