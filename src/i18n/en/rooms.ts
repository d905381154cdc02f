/** The list of rooms. Creating, joining and leaving a room. */
export const rooms = {
  // The list
  spaces_empty_title: 'No group chats yet',
  spaces_empty_body: 'Group chats appear here after you create one or accept an invitation.',
  spaces_load_failed: 'Could not load group chats',
  spaces_select_title: 'Select a group chat',
  spaces_latest_message_empty: 'No messages yet',
  spaces_latest_message_preview: '{{sender}}: {{message}}',
  spaces_latest_message_image: '[Image]',
  spaces_latest_message_audio: '[Voice message]',
  spaces_latest_message_file: '[File]',
  spaces_pin: 'Pin group chat',
  spaces_pin_failed: 'Could not update the pin. Try again.',
  spaces_unpin: 'Unpin',

  // Creating a room
  spaces_add_room: 'Add group chat',
  spaces_create_title: 'Create group chat',
  spaces_create_action: 'Create group chat',
  spaces_create_name_label: 'Group chat name',
  spaces_create_name_placeholder: 'Group chat name',
  spaces_create_failed: 'Could not create the group chat. Check your connection and try again.',

  // Entering an invitation
  spaces_join_room: 'Join group chat',
  spaces_enter_link: 'Enter room link',
  spaces_scan_invite: 'Scan group chat QR code',
  spaces_invite_input_placeholder: 'Paste a group chat invitation link',
  spaces_invite_input_invalid: 'Enter a valid Vantorel group chat invitation link',

  // Joining
  room_invite_title: 'Group chat invitation',
  room_invite_loading: 'Securely loading invitation…',
  room_invite_unavailable_title: 'This invitation is unavailable',
  room_invite_unavailable_body:
    'It may have been revoked, expired, or fully used. Ask the inviter for a new link.',
  room_invite_login: 'Confirm phone number to continue',
  room_invite_other_guest:
    'The phone number ending in {{digits}} has just been confirmed in another window. Confirm yours again to send your request.',
  room_invite_name_required: 'Add the name you want to use in this group chat.',
  room_invite_name_hint: 'Other members will see this name. You can add a profile photo later.',
  room_invite_join: 'Join group chat',
  room_invite_join_failed: 'Could not join right now. Check your connection and try again.',
  room_invite_apply: 'Request to join',
  room_invite_apply_room_title: 'Request to join “{{name}}”',
  room_invite_closed: 'This group chat is not accepting new members right now.',
  room_invite_pending_title: 'Request submitted',
  room_invite_pending_body:
    'You can enter after a group administrator approves your request. No need to apply again.',
  room_invite_open_space: 'Open group chat',
  room_invite_message_label: 'Application note',
  room_invite_message_placeholder: 'Briefly introduce yourself and explain why you want to join',
  room_invite_message_required: 'Enter an application note',

  // Leaving, dissolving, removing
  spaces_leave_room: 'Leave group chat',
  spaces_leave_room_title: 'Leave “{{name}}”?',
  spaces_leave_room_confirm:
    'You and your Agents will stop participating. Messages from before you leave will remain available.',
  spaces_dissolve_room: 'Dissolve group chat',
  spaces_dissolve_room_title: 'Dissolve “{{name}}”?',
  spaces_dissolve_room_confirm:
    'After dissolution, no member can send new messages. Your Agents will stop participating.',
  spaces_delete_failed: 'Could not delete. Try again.',
  spaces_delete_active_record_confirm:
    'This clears the current chat history, but the group chat stays in your list and you remain a member.',
  spaces_remove_archived_room: 'Delete chat history',
  spaces_remove_archived_room_title: 'Delete the record of “{{name}}”?',
  spaces_remove_archived_room_confirm: 'You will lose access to the chat history.',
} as const;
