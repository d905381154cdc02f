/** Agents in a room. */
export const roomAgents = {
  // The agents of a room
  spaces_my_agents: 'My Agents',
  spaces_my_agents_empty: 'No Agents have been added yet',
  spaces_agents_load_failed: 'Could not load Agents right now. Please try again.',
  spaces_agent_description: 'Agent description',
  spaces_agent_description_empty: 'No responsibility description yet',
  spaces_agent_remove_confirm_title: 'Remove “{{name}}” from this group?',
  spaces_agent_owned_by: 'Owned by {{name}}',
  spaces_agent_retry_recovery: 'Retry',
  spaces_remove_own_agent: 'Remove from group chat',
  room_agent_result_unknown:
    'The result is not yet confirmed. Check again; this will not create another conversation or repeat removal.',
  room_agent_projection_pending: 'Local reconciliation is not complete. Please check again.',

  // Adding an agent
  spaces_add_agent: 'Add Agent',
  spaces_add_agent_failed: 'Could not add the Agent right now. Please try again.',
  agents_room_existing: 'Already in this group chat',
  agents_room_selected: 'Selected; tap again to deselect',
  agents_room_select: 'Select Agent',
  agents_room_select_prompt: 'Select Agents to add',
  agents_room_risk_note:
    'Adding an Agent starts a separate conversation. Group messages become collaborative input, and Auto Follow may use model credits.',
  agents_room_add_selected: 'Add {{count}} Agents',
  agents_room_add_selected_one: 'Add 1 Agent',
  agents_room_add_selected_other: 'Add {{count}} Agents',
  agents_room_add_empty: 'No Agents yet. Create one from the Agents tab first.',
  spaces_agent_member_limit_title: 'Your Agent quota is full',
  spaces_agent_member_limit_body:
    'This group chat allows each regular member to add up to $t(spaces_agents_count, {"count": {{limit}} }).',

  // Work mode
  spaces_agent_work_mode: 'Group chat work mode',
  spaces_agent_mode_binding_unavailable:
    'This chat’s runtime binding has stopped. Check the agent’s security permissions and runtime settings.',
  spaces_agent_mode_load_failed: 'Could not load the group chat work mode. Try again.',
  spaces_agent_mode_auto_follow: 'Auto follow',
  spaces_agent_mode_mention_only: 'Only when mentioned',
  spaces_agent_mode_paused: 'Pause work',
  spaces_agent_mode_update_failed: 'Could not update the response mode. Please try again.',
  agent_mode_label: 'Work mode',
  agent_mode_compact_auto_follow: 'Auto',
  agent_mode_compact_mention_only: '@',
  agent_mode_compact_paused: 'Paused',
  agent_mode_applying: 'Applying work mode. Please wait.',
  agent_mode_conflict: 'The work mode changed elsewhere. Please select it again.',

  // Status
  spaces_agent_status_auto: 'Auto follow',
  spaces_agent_status_mention: 'Mention to respond',
  spaces_agent_status_paused: 'Pause work',
  spaces_agent_status_offline: 'Temporarily unavailable',
  spaces_agent_status_full_auto: 'Auto follow',
  spaces_agent_status_full_mention: 'Mention to respond',
  spaces_agent_status_full_paused: 'Pause work',
  spaces_agent_status_full_offline: 'Temporarily unavailable',
  spaces_agent_status_accessibility: '{{name}}, Agent, {{status}}',

  // Taking part, and stopping a task
  agent_participation_title: 'Agent in this group',
  agent_participation_current_group: 'This group',
  agent_participation_current_runtime: 'Conversation configuration',
  agent_participation_restart_short: 'Restart chat',
  agent_participation_leave_short: 'Leave group',
  agent_participation_group_settings: 'This group',
  agent_participation_choose: 'Choose an agent to manage',
  agent_participation_enter_room: 'Open group chat',
  agent_participation_load_failed: 'Could not confirm participation in this group. Please retry.',
  agent_participation_runtime_note:
    'This conversation differs from the shared agent configuration. Work already in progress uses its starting configuration.',
  agent_task_stop_action: 'Stop current task',
  agent_task_stop_title: 'Stop current task',
  agent_task_stop_confirm_title: 'Stop the current task?',
  agent_task_stop_confirm:
    'The Agent will stop this run. Changes and actions already completed will not be undone.',
  agent_task_stop_not_running: 'The current task has already ended.',
  agent_task_stop_failed: 'Could not confirm that the current task stopped. Try again.',
} as const;
