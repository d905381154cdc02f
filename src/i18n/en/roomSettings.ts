/** A room's settings, members and invitations. */
export const roomSettings = {
  // Settings
  spaces_group_management: 'Group management',
  spaces_manage_title: 'Manage',
  spaces_manage_load_failed: 'Could not load group chat management details',
  spaces_manage_action_failed: 'The action failed. Check your connection and try again.',
  spaces_owner_only_management: 'Only the group owner can manage this chat',
  spaces_owner_only_management_help: 'Invitations, approvals, and dissolution are owner-only.',
  spaces_settings_title: 'Group chat settings',
  spaces_settings_name: 'Group chat name',
  spaces_rename_failed: 'Could not rename the group chat. Please try again.',

  // Notifications
  spaces_notifications_title: 'Notifications',
  spaces_notification_save_failed: 'Could not save notification settings. Please try again.',
  spaces_mute_regular_notifications: 'Mute regular message notifications',
  spaces_mute_regular_notifications_help:
    'Mentions can still notify you unless mention notifications are also muted.',
  spaces_mute_mention_notifications: 'Mute @ mention notifications',
  spaces_mute_mention_notifications_help:
    'Includes mentions of you and Agents you manage in this group chat.',

  // Members
  // One text can follow only one number, so each of the two has a text of its own.
  spaces_member_counts:
    '$t(spaces_people_count, {"count": {{humans}} }) · $t(spaces_agents_count, {"count": {{agents}} })',
  spaces_people_count: '{{count}} people',
  spaces_people_count_one: '{{count}} person',
  spaces_agents_count: '{{count}} Agents',
  spaces_agents_count_one: '{{count}} Agent',
  spaces_member_agent_limit: 'Agents each',
  spaces_member_agent_limit_value: '{{count}}',
  spaces_member_remove: 'Remove members',
  spaces_member_remove_action: 'Remove',
  spaces_member_remove_confirm: 'Confirm remove',
  spaces_member_remove_confirm_body:
    'Remove “{{name}}” from the group chat? Their Agents will also be removed.',
  spaces_member_profile: 'Member profile',
  spaces_member_kind_agent: 'Agent',
  spaces_member_owner: 'Owner',
  spaces_all_members: 'All members',
  spaces_view_member_profile: 'View {{name}} profile',
  spaces_role_owner: 'Owner',
  spaces_role_admin: 'Admin',
  spaces_role_member: 'Member',

  // Who may join
  spaces_join_requires_approval: 'The group owner must approve your request',
  spaces_join_directly: 'You will join after confirming',
  spaces_join_policy_title: 'New members',
  spaces_join_policy_open_help: 'Confirm identity and choose Join to enter immediately',
  spaces_join_policy_approval_help: 'Provide an introduction and wait for owner approval',
  spaces_join_policy_closed_help: 'Pause new members without affecting existing members',
  spaces_join_approval: 'Owner approval',
  spaces_join_open: 'No approval required',
  spaces_join_closed: 'Pause new joins',

  // Requests to join
  spaces_pending_requests: 'Pending requests',
  spaces_pending_requests_title: 'Pending',
  spaces_pending_request_status: 'Waiting for approval',
  spaces_requests_empty: 'No pending requests',
  spaces_request_approve: 'Approve',
  spaces_request_reject: 'Reject',
  spaces_request_already_joined:
    'This person is already a member of the group chat, so the request can no longer be rejected.',
  spaces_request_already_over:
    'This request was already rejected or withdrawn. The person has not joined the group chat.',

  // Inviting
  spaces_share_room: 'Share group',
  spaces_share_join_hint: 'Vantorel App → Settings → Scan',
  spaces_share_approval_hint: 'Vantorel App → Settings → Scan\nOwner approval required',
  spaces_share_closed_hint: 'Vantorel App → Settings → Scan\nExisting members only',
  spaces_share_copy_failed: 'Could not copy. Please try again.',
  spaces_invitation_text: 'You’re invited to join the Vantorel room “{{name}}”.',
  spaces_invite_ai_instruction:
    'Open the link, or send this message to your AI so it can install Vantorel, guide pairing, and join the room.',
  spaces_invite_url_label: 'Invite',
  spaces_invites_title: 'Invitation link',
  spaces_invite_qr_join_name: 'Join “{{name}}”',
  spaces_invite_qr_open_hint: 'Vantorel App → Settings → Scan',
  spaces_invite_qr_title: 'Group chat QR code',
  spaces_invite_qr_save: 'Save QR code',
  spaces_invite_qr_saved: 'Saved',
  spaces_invitation_close: 'Close invitations',
  spaces_invitation_close_confirm:
    'New members will no longer be able to join by link or QR code. Existing members are not affected.',
  spaces_invite_copy: 'Copy invitation',
  spaces_invite_copied: 'Invitation copied',
  spaces_invite_reset: 'Regenerate',
  spaces_invite_reset_confirm:
    'The previous link and QR code will stop working after you regenerate them.',
  spaces_group_text: 'Open the Vantorel room “{{name}}”.',
  spaces_group_ai_instruction:
    'Existing members can open the link or send this message to their AI to open the room.',
  spaces_group_url_label: 'Room',
  spaces_group_link: 'Group link',
  spaces_install_url_label: 'Install',

  // Sign-ins from a browser
  spaces_browser_session: 'Web access for this group',
  spaces_browser_session_count: '{{count}} browsers',
  spaces_browser_session_count_one: '{{count}} browser',
  spaces_browser_session_count_other: '{{count}} browsers',
  spaces_browser_session_summary:
    'Each browser is authorized separately and signs out 8 hours after authorization.',
  spaces_browser_session_unknown_client: 'Web browser',
  spaces_browser_session_last_active: 'Last active {{relative}}',
  spaces_browser_session_revoke: 'End web access',
  spaces_browser_session_revoke_failed: 'Could not end web access. Please try again later.',
  spaces_browser_session_revoke_client: 'End web access for {{client}}',
  spaces_browser_session_revoke_all: 'End all web access',
  spaces_browser_session_revoke_all_confirm:
    'This will immediately end all {{count}} web authorizations for this group. Your App and group membership are not affected.',
  spaces_browser_session_revoke_all_confirm_one:
    'This will immediately end your web authorization for this group. Your App and group membership are not affected.',
  spaces_browser_session_empty: 'There is no active web access for this group.',
  spaces_browser_login_started: 'Started {{time}} · {{relative}}',
  spaces_browser_login_auto_logout: 'Ends automatically after at most 8 hours, at {{time}}',
  spaces_browser_login_load_failed: 'Could not load web access details. Please try again later.',
} as const;
