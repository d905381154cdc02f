/** Speaking instead of typing. */
export const voice = {
  // Dictation
  voice_input: 'Voice input',
  voice_optimizing_inline: 'Optimizing',
  voice_optimizing_continue: 'Optimizing. Activate to continue voice input',
  voice_permission_denied: 'Microphone permission was denied',
  voice_recording_failed: 'Unable to start recording',
  voice_processing_failed: 'Unable to refine voice draft. Please try again.',
  microphone_permission_denied: 'Microphone permission is required for a call.',

  // The call
  voice_chief_title: 'Vantorel',
  voice_chief_call_action: 'Call Vantorel',
  voice_chief_status_connecting: 'Connecting',
  voice_chief_status_reconnecting: 'Reconnecting voice',
  voice_chief_status_listening: 'Listening',
  voice_chief_status_thinking: 'Thinking',
  voice_chief_status_speaking: 'Speaking',
  voice_chief_status_ended: 'Call ended',
  voice_chief_status_error: 'Call interrupted',
  voice_chief_microphone_lost: 'The microphone is no longer available. The call has ended.',
  voice_chief_playback_lost: 'Sound can no longer be played. The call has ended.',
  voice_chief_subtitle_waiting: 'Live captions will appear here',
  voice_chief_role_chief: 'Vantorel: ',
  voice_chief_role_you: 'Me: ',
  voice_chief_mute: 'Mute',
  voice_chief_unmute: 'Unmute',
  voice_chief_audio_route: 'Audio',
  voice_chief_subtitles: 'Captions',
  voice_chief_hang_up: 'End',
  voice_chief_minimize: 'Minimize call',
  voice_chief_floating_restore: 'Restore full-screen call',
} as const;
