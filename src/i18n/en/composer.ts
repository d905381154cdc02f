/** The composer, the queue and the consent to AI. */
export const composer = {
  // Input and attachments
  input_placeholder: 'Type a message…',
  composer_full: '{{max}} characters at most. Anything beyond is left out.',
  composer_over_full: 'No more can be typed.',
  composer_files_full: '{{max}} files at most. The others were left out.',
  composer_upload_failed: 'An attachment failed to upload. Remove it to send.',
  composer_unsent_words: 'Your unsent text',
  composer_overdue: 'Not sent, because the machine was out of reach. Send it if you still need it.',
  composer_interrupted: 'Message not sent: the app was closed. Photos or words may be missing.',
  composer_may_be_done: 'The agent may already have done this. Check before you send it again.',
  composer_more_actions: 'More context actions',
  attach_file: 'Attach File',
  pick_image: 'Photos & Videos',
  pick_file: 'Pick File',

  // Model and reasoning effort
  model: 'Model',
  model_selector_title: 'Select Model',
  model_selector_refresh: 'Refresh model list',
  model_selector_search: 'Search models',
  model_selector_no_results: 'No matching models',
  model_selector_recent: 'Recently used',
  model_selector_all: 'All models',
  model_follow_agent: 'Follow Agent',
  model_refresh_failed: 'Failed to refresh model list',
  model_switch_failed: 'Failed to switch model',
  model_list_empty: 'Model list not loaded. Refresh to try again.',
  reasoning_effort: 'Reasoning effort',

  // An agent’s capabilities
  agent_capabilities_action: 'Agent Capabilities',
  agent_capabilities_title: '{{agent}} Capabilities',
  agent_capabilities_empty: 'No callable capabilities found',
  agent_capabilities_empty_desc:
    'Install a skill or plugin in {{agent}}, then return and refresh. Vantorel does not install or manage it.',
  agent_capabilities_unavailable:
    'This Client cannot list Agent capabilities yet. Upgrade it and try again.',
  agent_capability_source_personal: 'Personal capability',
  agent_capability_source_project: 'Project capability',
  agent_capability_source_plugin: 'Plugin capability',
  agent_capability_source_system: 'System capability',

  // The queue
  queue_delete_with_summary: 'Delete pending message: {{summary}}',
  queue_view_full_message: 'View full pending message',
  queue_full_message_title: 'Pending message',
  queue_action_failed: 'Could not update the pending messages. Try again.',
  agent_stop_follows: 'Your message will be stopped as soon as the machine answers.',
  queue_delete_too_late: 'Not deleted: the agent has already begun with this message.',

  // Consent to sending data to AI
  ai_consent_personal_title: 'Connect your AI',
  ai_consent_personal_body:
    'Vantorel will send the text and attachments you choose, plus the conversation or project context needed to complete your request, to the AI you connect. Continue?',
  ai_consent_room_title: 'AI in this Room may process your messages',
  ai_consent_room_body:
    'This Room can include different AI agents. Messages and attachments you send may be read and processed by AI in the Room. Allow and continue?',
  ai_consent_voice_title: 'Use AI voice service',
  ai_consent_voice_body:
    'Vantorel will send call audio, transcripts, and the context needed to complete your request to its AI voice service for processing. Continue?',
  ai_consent_allow_connect: 'Allow and connect',
  ai_consent_allow_room: 'Allow and send',
  ai_consent_allow_voice: 'Allow and start',
  ai_consent_not_now: 'Not now',
  ai_consent_privacy: 'Privacy Policy',
  ai_consent_settings_title: 'AI Data & Privacy',
  ai_consent_settings_body:
    'View the Privacy Policy or withdraw your previous AI data processing permissions. You will be asked again before using the related features.',
  ai_consent_revoke: 'Withdraw permissions',
  ai_consent_revoked: 'AI data processing permissions withdrawn',
} as const;
