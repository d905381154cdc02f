/** The code scanner, and what a scanned code opens. */
export const scan = {
  // Camera and pictures
  scan_title: 'Scan',
  scan_code: 'Scan',
  scan_hint:
    'Scan a Vantorel QR code to join a group chat, add or accept a shared machine, or confirm login',
  scan_choose_image: 'Choose QR from Photos',
  scan_photo_permission: 'Allow photo access to choose a QR code image',
  scan_image_invalid: 'No supported Vantorel QR code was found in this image',
  scan_image_failed: 'Could not read this image. Choose a clearer QR code image.',
  scan_camera_unavailable: 'The camera is unavailable. You can choose a QR image from Photos.',
  camera_permission_message: 'Please allow camera access to scan QR codes',

  // What a code asks for
  scan_pair_approve_title: 'Connect this computer?',
  scan_pair_approve_body:
    'What was scanned is sent as a pairing code. The computer that shows it may get full access to your account. Continue only if you started this yourself.',
  scan_login_approve_title: 'Sign in on another device?',
  scan_login_approve_body:
    'The device that shows this code gets full access to your account and your machines. Continue only if you started this sign-in yourself.',
  scan_result_login: 'Login confirmed on new device',
  scan_result_room_access: 'Room access confirmed',
  device_sign_in_unconfirmed:
    'The other device may be signed in. Check this in your profile, under “Signed-in Devices”. You can also sign it out there.',
  scan_result_pair: 'Machine paired successfully',
  scan_result_share: 'Machine share accepted',
  share_redeem_failed: 'Share redemption failed',
} as const;
