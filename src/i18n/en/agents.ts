/** The account’s named agents. */
export const agents = {
  // The list
  agents_title: 'Agents',
  agents_unread: 'Unread',
  agents_empty: 'No Agents yet',
  agents_empty_no_machine: 'Add a machine before creating an Agent',
  agents_empty_unavailable: 'Your machines cannot create an Agent right now',
  agents_empty_only_shared:
    'An Agent needs a machine of your own. So far, you only have shared machines.',
  agents_view_machine: 'View machine',
  agents_view_owner: 'View owning Agent',
  agents_view_room: 'View group chat',
  agents_active_room_count_accessibility: '{{active}} of {{total}} group chats working',
  agents_room_count: '{{count}} group chats',
  agents_room_count_one: '{{count}} group chat',
  agents_pin: 'Pin Agent',
  agents_pin_failed: 'Could not update the pin. Try again.',
  agents_unpin: 'Unpin',
  agents_delete: 'Delete Agent',
  agents_left_conversations: 'Outside group chats',
  agents_delete_title: 'Delete “{{name}}”?',
  agents_delete_confirm:
    'This deletes its internal conversations and work history, and leaves all group chats. Group chats and shared messages stay.',
  agents_delete_named_confirm:
    '“{{name}}” will leave all group chats, and its internal conversations and work history will be deleted. Group chats and shared messages stay.',
  agents_delete_failed: 'Could not delete the Agent. Try again.',

  // One agent
  agents_detail_title: 'Agent details',
  agents_participating_rooms: 'Participating groups',
  agents_no_conversations: 'No conversations yet',
  agents_no_conversations_hint:
    'Add this Agent to a group chat to see its dedicated work conversations here.',
  agents_runtime_needs_attention: 'Needs attention',
  agents_runtime_recovering: 'Recovering…',
  agents_unconfigured: 'Machine not configured',

  // The editor
  agents_create: 'Create Agent',
  agents_create_action: 'Create',
  agents_runtime_machine_unselected: 'No machine selected',
  agents_runtime: 'Agent',
  agents_no_tools:
    'No AI tools found on this machine. Install one there, or choose another machine.',
  agents_edit: 'Edit Agent',
  agents_name: 'Name',
  agents_public_description: 'Agent description',
  agents_system_prompt: 'Prompt',
  agents_project_required:
    'Start a Project conversation first, then use its machine, directory, and runtime Agent.',
  agents_project_quick_select: 'Choose from Projects',
  agents_work_directory: 'Working directory',
  agents_choose_work_directory: 'Choose working directory',
  agents_browse_work_directory: 'Browse machine directories',
  agents_start_directory_placeholder: 'Enter the absolute path where this Agent starts',
  agents_machine: 'Machine',
  agents_model: 'Model',
  agents_default_model: 'Default model',

  // Avatar
  agents_avatar_change: 'Change avatar',
  agents_avatar_use_mine: 'Use my avatar',
  agents_avatar_use_mine_confirm: 'This Agent will follow your current profile avatar.',
  agents_avatar_save_failed: 'Could not save the avatar. Try again.',

  // Filling the editor by voice
  agents_voice_undone: 'Voice changes undone.',
  agents_voice_conflict_skipped: 'Your recent manual edits were preserved.',

  // Saving
  agents_create_failed: 'Could not create the Agent right now. Please try again.',
  agents_save_result_unknown:
    'The save result is not confirmed. Check your Agents before trying again; this request will not be sent again.',
  agents_save_projection_pending:
    'Saved remotely; the local view is not ready. Retry to refresh the saved result without saving again.',
  agents_save: 'Save',
  agents_saved: 'Saved',
  agents_saved_restarting_conversations: 'Saved. Restarting related conversations.',
  agents_save_failed: 'Could not save right now. Try again.',
  agents_save_unread:
    'Not saved: the Agent’s latest settings could not be loaded. Your changes are kept. Check your connection and try again.',
  agents_checking_and_saving: 'Checking configuration and saving…',
  agents_unsaved_title: 'Save changes?',
  agents_unsaved_message: 'You have unsaved changes.',
  agents_discard_changes: 'Discard changes',
  agents_continue_editing: 'Continue editing',

  // The check before saving
  agents_validation_quota_exceeded:
    'The provider’s credits, subscription or rate limit blocked this test. Check that account before retrying.',
  agents_validation_network_failed:
    'The target computer could not connect to the AI service. Check its network and retry.',
  agents_validation_create_title: 'Create Agent',
  agents_validation_save_title: 'Save Agent',
  agents_validation_running: 'Checking runtime configuration',
  agents_validation_reply_ready: 'Runtime configuration is ready',
  agents_validation_creating: 'Creating Agent',
  agents_validation_saving: 'Saving changes',
  agents_validation_back: 'Back to edit',
  agents_validation_retry: 'Test again',
  agents_validation_machine_unreachable:
    'Could not connect to the computer. Make sure Vantorel is running.',
  agents_validation_upgrade_required:
    'Vantorel on this computer is too old. Update it and try again.',
  agents_validation_server_upgrade_required:
    'The server does not support Pi conversation validation yet. Update the server and retry.',
  agents_validation_cleanup_failed:
    'Could not clean up the test conversation. Changes were not saved. Please retry.',
  agents_validation_invalid_configuration:
    'The Agent configuration is incomplete. Go back and update it.',
  agents_validation_workdir_not_found: 'The working directory does not exist.',
  agents_validation_workdir_not_directory: 'The path is not a folder.',
  agents_validation_workdir_unavailable: 'The working directory cannot be accessed.',
  agents_validation_workdir_invalid: 'Choose a project folder that does not contain Vantorel data.',
  agents_validation_runtime_unavailable:
    'The selected Agent is not installed or is currently unavailable.',
  agents_validation_runtime_auth_required:
    'The selected Agent is not signed in. Sign in on the computer first.',
  agents_validation_manager_unavailable: 'The selected Agent does not support delegating work.',
  agents_validation_model_unavailable: 'The selected model is currently unavailable.',
  agents_validation_start_failed: 'The Agent could not start. Check its runtime on the computer.',
  agents_validation_response_timeout: 'The Agent took too long to reply. Try again.',
  agents_validation_response_mismatch: 'The Agent replied, but its reply did not contain hello.',
  agents_validation_response_failed:
    'The Agent started but failed while replying to the test message. On the target computer, check the Agent’s sign-in, the selected model’s access or quota, and the network, then try again.',

  // Permissions
  agents_permission_update_required_title: 'Vantorel update required',
  agents_permission_update_required_message:
    'Vantorel on this computer cannot safely enforce Agent permissions yet. Update it before saving.',
  agents_run_access: 'Run access',
  agents_run_access_help_show: 'Show run access details',
  agents_run_access_help_hide: 'Hide run access details',
  agents_run_access_full: 'Full access',
  agents_run_access_restricted: 'Restricted access',
  agents_run_access_restricted_description:
    'Limit the files and tools it can use. Some tasks may not work.',
  agents_run_access_restricted_unavailable_description:
    'Restricted access does not support Room chat for this Agent yet. Please use full access.',
  agents_run_access_restricted_warning:
    'Restricted access may prevent this agent from working in Rooms. Prefer full access.',
  agents_run_access_restricted_confirm_title: 'Use restricted access?',
  agents_run_access_restricted_confirm_message:
    'Restricted access may prevent this agent from working in Rooms. Please prefer full access.',
  agents_run_access_restricted_confirm_action: 'Use anyway',
  agents_file_access: 'File permissions',
  agents_file_access_help:
    'Vantorel applies native Agent restrictions and injects permission rules, but enforcement differs by Agent and cannot fully prevent out-of-scope access or data transfer.',
  agents_file_access_workspace_read: 'View working directory only',
  agents_file_access_workspace_write: 'Modify working directory',
  agents_file_access_host_full: 'Access all files on this computer',
  agents_external_capabilities: 'Tool permissions',
  agents_external_capabilities_help:
    'These choices describe which tools you allow. Vantorel injects rules and applies native Agent restrictions where possible, but enforcement differs by Agent and cannot fully prevent out-of-scope access or data transfer.',
  agents_external_command_network: 'Allow commands to access the network',
  agents_external_web_search: 'Web search',
  agents_external_browser: 'Browser',
  agents_external_computer_use: 'Computer use',
  agents_external_mcp: 'MCP / plugins',
  agents_external_disabled: 'None',
  agents_external_summary_pair: '{{first}}, {{second}}',
  agents_external_summary_more: '{{items}} and {{count}} total',
} as const;
