/** Signing in, here and on another device. */
export const signIn = {
  // The sign-in screen
  login_legal_prefix: 'By logging in, you agree to the User Agreement and ',
  login_btn: 'Login',
  login_form_title_signup: 'Get Started with Vantorel',
  login_form_title_default: 'Welcome to Vantorel',

  // Phone code
  phone_login: 'Phone Login',
  phone_placeholder: 'Phone number',
  phone_field_label: 'Phone number',
  phone_foreign: 'Only phone numbers from mainland China (+86) are supported.',
  code_placeholder: 'Verification code',
  code_field_label: 'Verification code',
  get_code: 'Get code',
  resend_code: 'Resend in {{seconds}}s',

  // QR code
  qr_login: 'QR Login',
  qr_login_error_title: 'Unable to complete QR sign-in',
  qr_login_failed: 'QR sign-in failed. Please try again. Error code: {{code}}',
  qr_scanning: 'Open Vantorel App → Go to Settings → Scan',
  qr_generating: 'Generating QR code',
  qr_regenerate: 'Generate again',
  qr_expired: 'QR code expired',
  qr_success: 'Scanned, logging in…',
  qr_confirm_failed: 'QR confirmation failed',

  // Failures
  error_send_code: 'Failed to send code, please try again',
  error_send_code_network:
    'The connection was interrupted. If no code arrives, check your connection and try again.',
  error_send_code_timeout: 'The code request timed out. Please try again.',
  error_send_code_rate_limit: 'Too many requests. Wait 60 seconds before trying again.',
  error_send_code_service_unavailable:
    'SMS service is temporarily unavailable. Please try again later.',
  captcha_load_failed:
    'The security check could not be loaded. Check your connection and try again.',
  error_verify_code: 'Invalid or expired code',
  error_invite_required: 'Invite codes are optional. You can sign up without one.',
  error_invite_invalid: 'Invalid invite code. Check it and try again.',
  error_invite_expired: 'This invite code has expired. Please use another one.',
  error_invite_exhausted: 'This invite code has already been fully used. Please use another one.',
  error_create_qr: 'Failed to create QR code',

  // The first nickname
  first_login_name_title: 'Choose your nickname',
  first_login_name_body:
    'You’re signed in. This nickname will appear in group chats so people you work with can recognize you.',
  first_login_name_required: 'Enter a nickname.',
  first_login_name_continue: 'Save nickname',
  nickname_skip: 'Set up later',
  nickname_skip_hint:
    'For now, you’ll appear as “{{name}}”. We’ll remind you next time you sign in.',
  nickname_saving: 'Saving nickname…',
  nickname_save_failed:
    'Your nickname hasn’t been saved. Try again, or update it later in your profile.',

  // Approving a computer’s sign-in
  device_auth_review_forbidden:
    'Review accounts cannot sign in on computers. Use your personal phone number.',
  device_auth_scan: 'Scan to sign in',
  device_auth_scan_hint: 'Scan with Vantorel App to confirm sign-in.',
  device_auth_download_app: 'Download Vantorel App',
  device_auth_download_android: 'Download Vantorel for Android',
  device_auth_download_ios: 'Download Vantorel for iOS',
  device_auth_phone_tab: 'Phone number',
  device_auth_qr_tab: 'Scan to sign in',
  device_auth_title: 'Sign in to Vantorel',
  device_auth_subtitle:
    'The computer that made this link gets full access to your account and your machines. Continue only if you started this sign-in yourself.',
  device_auth_no_agents: 'None detected yet',
  device_auth_approve: 'Confirm sign-in',
  device_auth_approved: 'Sign-in confirmed',
  device_auth_close: 'Close this page and continue on your computer.',
  device_auth_expired: 'This link has expired. Start sign-in again on your computer.',
  device_auth_invalid: 'Invalid sign-in link.',
  device_auth_unavailable: 'Unable to load this sign-in request. Please retry.',
} as const;
