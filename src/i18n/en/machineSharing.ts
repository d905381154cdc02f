/** Sharing a machine with other accounts. */
export const machineSharing = {
  // The owner’s page
  machine_share_page_title: 'Share Machine',
  machine_share_owner_only: 'Only the machine owner can manage invitations and shared access.',
  machine_share_summary_private: 'Only you can use this machine',
  machine_share_summary_people: 'Shared with {{names}} and {{count}} people',
  machine_share_summary_people_one: 'Shared with {{names}}',
  machine_share_summary: 'Shared with {{count}} people',
  machine_share_summary_one: 'Shared with {{count}} person',
  machine_share_summary_pending: '{{count}} invites awaiting acceptance',
  machine_share_summary_pending_one: '{{count}} invite awaiting acceptance',
  machine_share_risk:
    'Invitees can create and run their own Agent sessions on this machine. Agents may read files, run commands, or access the network. Only invite people you trust.',
  machine_share_invite_use: 'Invite to Use',
  machine_share_generate_link: 'Create Invite Link',
  machine_share_people_title: 'People with access',
  machine_share_people_empty: 'No one else can use this machine yet',
  machine_share_pending_title: 'Pending invites',
  machine_share_pending_empty: 'No invites awaiting acceptance',
  machine_share_waiting_accept: 'Awaiting acceptance',
  machine_share_expires_at: 'Valid until {{date}}',
  machine_share_never_expires: 'No expiration',
  machine_share_revoke_title: 'Revoke access?',
  machine_share_revoke_body: '{{name}} will immediately lose access to “{{machine}}”.',
  machine_share_cancel_invite_title: 'Cancel invite?',
  machine_share_cancel_invite_body:
    'This invitation link for “{{machine}}” will stop working immediately.',
  machine_share_action_failed: 'Action failed. Try again.',
  machine_share_load_failed: 'Could not load sharing. Tap to retry.',
  machine_share_system_message: 'I invited you to use “{{machine}}”: {{url}}',

  // Permissions
  perm_badge_view: 'View only',
  perm_badge_use: 'Can use',
  perm_badge_full: 'Full access',
  perm_badge_admin: 'Admin',

  // Making an invitation
  copy_share_link: 'Copy share link',
  machine_share_qr_label: 'Machine invite QR code',
  machine_share_qr_unavailable: 'QR unavailable',
  cancel_invite: 'Cancel invite',
  grant_create_failed: 'Failed to create invite',

  // How long the access lasts
  expiry: 'Expiry',
  expiry_1d: '1 Day',
  expiry_7d: '7 Days',
  expiry_30d: '30 Days',
  expiry_forever: 'Forever',

  // Accepting an invitation
  machine_invite_title: 'Accept Machine Share',
  machine_invite_from: 'From {{name}}',
  machine_invite_accept: 'Accept Share',
  machine_invite_login_accept: 'Sign in and Accept',
  machine_invite_other_account: 'Use another account',
  machine_invite_cancelled: 'This invite was cancelled',
  machine_invite_expired: 'This invite has expired',
  machine_invite_used: 'This invite has already been used',
  machine_invite_own: 'You cannot accept your own invite',
  machine_invite_unavailable: 'This invite is unavailable',
  machine_invite_accepted: 'This machine is shared with you',
  machine_invite_accepted_help:
    'Sign in with the same account on your phone or in the desktop app to use it.',
  machine_invite_error_help: 'Ask the machine owner to send a new invitation.',

  // Marks of a shared machine
  machine_shared_to_short: 'Shared with {{count}}',
  machine_shared_from: 'Shared by {{name}}',
  machine_shared_badge: 'Shared with me',
  machine_shared_compact_badge: 'Shared',
  view_only_hint: 'This machine is view-only',
} as const;
