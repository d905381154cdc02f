/** The account’s machines. */
export const machines = {
  // The list
  machines: 'My Machines',
  machines_online_summary_one: '{{online}} online · 1 machine',
  machines_online_summary: '{{online}} online · {{total}} machines',
  machines_total_one: '1 machine',
  machines_total: '{{total}} machines',
  machines_loading: 'Loading machines…',
  machines_offline_title: 'You are offline',
  machines_offline_body: 'Reconnect to load your machines.',
  machines_cached_offline_title: 'Machines are available offline',
  machines_cached_offline_body: 'Saved machines remain visible. Reconnect to refresh their status.',
  machines_cached_load_failed_body:
    'Saved machines remain visible. Try again without leaving the app.',
  machines_load_failed_title: 'Could not refresh machines',
  machines_load_failed_body: 'Try again without leaving the app.',
  machines_permission_title: 'Machine access is unavailable',
  machines_permission_body:
    'Your access changed. Sign in again or ask the owner to restore access.',
  machine: 'Unnamed machine',
  no_machines: 'No machines yet',

  // Presence
  machine_online: 'Online',
  machine_offline: 'Offline',
  machine_offline_error: 'Machine is offline',
  machine_outdated_error: 'Vantorel on this machine needs an upgrade',
  machine_offline_restart_hint: 'Run vantorel on the target machine to restore automatically',
  machine_reconnecting: 'Reconnecting…',
  machine_not_online_named: '{{machine}} is offline',

  // One machine
  machine_detail_title: 'Machine Details',
  machine_detail_agents: 'AI tools',
  machine_detail_granted_access_hint:
    'This machine was shared with you. Access is managed by the owner or organization admin.',
  machine_not_found: 'Machine not found',
  machine_not_found_body: 'This machine no longer exists or was removed from this account.',

  // Renaming and removing
  rename_machine: 'Rename',
  rename_machine_placeholder: 'Enter machine name',
  unbind_machine: 'Remove machine',
  unbind_machine_action: 'Remove',
  unbind_machine_owner_confirm:
    'Removing this machine also removes its dependent agents from their group chats. Agent profiles and chat history are kept. Agents will not automatically rejoin.',
  unbind_machine_hides_unsent:
    'What you have not sent yet in its conversations will no longer be shown.',
  unbind_machine_failed: 'Failed to remove. Please try again.',

  // Pausing remote access
  machine_paused: 'Paused',
  machine_pause_action: 'Pause remote access',
  machine_pause_confirm_title: 'Pause remote access on this machine?',
  machine_pause_confirm_body:
    'This immediately stops incoming commands and disables automatic startup. Resume explicitly only from Desktop on the target computer or by running vantorel start there.',
  machine_pause_confirm_action: 'Pause access',
  machine_pause_terminal_resume:
    'Resume explicitly only from Desktop on the target computer or by running vantorel start there. Other devices cannot turn it back on.',
  machine_pause_upgrade_required:
    'The Vantorel CLI on this machine does not support safe pause yet. Upgrade the CLI first.',
  machine_pause_failed: 'Could not pause this machine. Confirm it is online and try again.',
  machine_resume_action: 'Restart',
  machine_resume_instructions_title: 'Restart Vantorel on the target computer',
  machine_resume_instructions_body:
    'Run vantorel start in a terminal on this computer, or ask an AI on the computer to start it using the Vantorel installation guide. Return here after it starts.',

  // The daemon’s version
  machine_version_badge: 'Version {{version}}',
  machine_version_unknown: 'Version unknown',
  machine_connector_version_title: 'Vantorel CLI',
  machine_cli_upgrade_required_short: 'Upgrade required',
  machine_cli_upgrade_action: 'View upgrade',
  machine_cli_update_available_short: 'Update available',
  machine_cli_update_found: 'New version {{version}} available',
  machine_cli_update_action: 'Update',
  machine_cli_update_offline: "Machine is offline, can't update",
  machine_cli_update_to: 'Update to {{version}}',
  machine_cli_blocked_title: 'Vantorel CLI is too old. Cloud sync is paused',
  machine_cli_blocked_hint:
    'Vantorel CLI {{version}} is older than {{minVersion}}, so cloud sync is paused. Upgrade on this machine:',
  machine_cli_blocked_detail:
    'Vantorel CLI {{version}} is older than {{minVersion}}. To prevent old clients from uploading excessive data, Vantorel has paused cloud transfer for this machine. Sync resumes after upgrade.',

  // Upgrading the daemon
  machine_upgrade_unknown_error: 'Unknown upgrade error',
  machine_upgrade_title: 'Upgrade Vantorel CLI',
  machine_upgrade_machine: 'Machine',
  machine_upgrade_machine_offline:
    'The machine is offline. Confirm that vantorel is running on it.',
  machine_upgrade_current_version: 'Current version',
  machine_upgrade_latest_version: 'Latest version',
  machine_upgrade_checking: 'Checking for updates…',
  machine_upgrade_major_warning:
    'Major versions may contain incompatible changes. Review the release notes and confirm again before upgrading.',
  machine_upgrade_up_to_date: 'Up to date',
  machine_upgrade_up_to_date_version: 'Up to date at {{version}}',
  machine_upgrade_success_versions: 'Upgraded {{from}} → {{to}}',
  machine_upgrade_failed_rolled_back: 'Upgrade failed and was rolled back automatically',
  machine_upgrade_failed: 'Upgrade failed',
  machine_upgrade_manual: 'Manual upgrade',
  machine_upgrade_manual_description:
    'For routine upgrades, run this on the target machine. Use npm only for first install or repair:',
  machine_upgrade_confirm_major: 'Confirm major upgrade to {{version}}',
  machine_upgrade_now: 'Upgrade now to {{version}}',
  machine_upgrade_tasks_interrupted:
    'The upgrade completed, but some non-resumable tasks were explicitly interrupted. Their sessions remain usable.',
  machine_upgrade_recovery_failed:
    'The upgrade completed, but some tasks could not be recovered. Their sessions remain available to retry.',
  machine_upgrade_recovery_notice:
    'The machine briefly goes offline during the upgrade. After restart, Vantorel attempts to continue each task according to the Agent’s real recovery capability.',
  machine_upgrade_restart_timeout:
    'The daemon restart timed out. Check that vantorel is running on this machine.',
  machine_upgrade_check_failed: 'Could not check for updates. Check the network connection.',
  machine_upgrade_request_failed: 'Upgrade request failed',
  machine_upgrade_handoff_waiting: 'Updater is running; waiting for installation and reconnection',
  machine_upgrade_downloading: 'Download {{version}}',
  machine_upgrade_installing: 'Installing',
  machine_upgrade_starting: 'Restart daemon',
  machine_upgrade_recovering: 'Recover interrupted tasks',
  machine_auto_upgrade_title: 'Auto-update',
  machine_auto_upgrade_failed: 'Could not save the automatic update setting',
} as const;
