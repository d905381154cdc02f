/** Projects, their conversations as a list, and starting one. */
export const projects = {
  // The list of projects
  no_projects_hint: 'No projects yet',
  projects_load_failed: 'Could not load projects',
  project_not_found: 'Project not found',
  start_new_project: 'Create project',
  start_new_project_hint:
    'Choose a machine and directory. Start Agent chats from inside the project.',
  project_actions: 'Project actions',
  pin_project: 'Pin project',
  unpin_project: 'Unpin project',
  remove_project: 'Delete project',
  remove_project_confirm: 'Delete this project and all its conversations?',
  remove_project_failed: 'Failed to delete project',

  // Creating a project
  select_or_create: 'Select a project or create one',
  machine_picker_title: 'Create project',
  go_manage_machines: 'Manage machines',
  project_directory: 'Project directory',
  working_dir_placeholder: 'Enter the absolute path of the working directory',

  // Choosing a directory
  home_dir: 'Home',
  fs_roots: 'Locations',
  go_up: 'Go up',
  dir_result_count: '{{count}} folders',
  dir_result_count_one: '{{count}} folder',
  search_dirs: 'Search directories',
  no_subdirs: '(No subdirectories)',
  no_matching_dirs: 'No matching directories',
  load_more_dirs: 'Load {{count}} more',
  load_dir_failed: 'Failed to load directory',
  select_this_dir: 'Select this directory',
  dir_ends_in_blank: 'A directory whose name ends in a space can’t be selected. Rename it first.',

  // A conversation’s row
  untitled_conversation: 'Untitled Conversation',
  draft_label: 'Draft',
  working: 'Working',
  session_preview_image: 'Image',
  session_preview_images: '{{count}} images',
  session_preview_file: 'File',
  session_preview_files: '{{count}} files',
  pin_session: 'Pin session',
  unpin_session: 'Unpin session',
  mark_read: 'Mark as read',
  mark_unread: 'Mark as unread',

  // A project’s conversations
  project_sessions_pending: 'Loading conversations…',
  project_sessions_empty_title: 'No conversations yet',
  project_sessions_empty_body: 'Start the first conversation in this project.',
  project_sessions_offline_title: 'You are offline',
  project_sessions_offline_body: 'Reconnect to load the conversations.',
  project_sessions_cached_offline_title: 'Conversations are available offline',
  project_sessions_cached_offline_body:
    'Saved conversations remain visible. Reconnect to update them.',
  project_sessions_cached_load_failed_body:
    'Saved conversations remain visible. Try again without leaving the app.',
  project_sessions_load_failed_title: 'Could not refresh conversations',
  project_sessions_load_failed_body: 'Try again without leaving the app.',
  project_sessions_permission_title: 'No access to this project’s conversations',
  project_sessions_permission_body:
    'Your access changed. Sign in again or ask the owner to restore access.',

  // Starting a conversation
  new_conversation: 'New Conversation',
  start_new_chat: 'Start new chat',
  start_new_chat_hint: 'Start a new chat in this project',
  launch: 'Launch',

  // A project’s defaults
  project_default_config: 'Project defaults',
  project_default_config_hint: 'Voice calls and automations use this Agent and model by default.',
  project_default_unset: 'Not set',
  project_default_agent_model: 'Agent default model',
  project_default_help_show: 'Show project default details',
  project_default_help_hide: 'Hide project default details',
  project_default_saved: 'Project default',
  project_set_default: 'Set as project default',
} as const;
