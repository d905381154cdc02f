/** Connecting a computer to the account. */
export const machineSetup = {
  // Adding a machine
  add_machine_short: 'Machine',
  add_machine: 'Add machine',
  confirm_add_machine: 'Connect',
  setup_own_computer_hint: 'Choose one setup method on the computer where you want AI to run.',
  setup_connect: 'Connect',
  setup_no_machine:
    'No machine found yet. Check the account, connection and that Vantorel is running, then check again.',
  setup_return_project: 'Return to creating a project',
  setup_refresh_failed: 'Could not read machines. Tap to retry.',

  // The first machine
  first_machine_setup_title: 'Add Machine',

  // Installing
  setup_step_install: 'Install Client',
  setup_step_connect: 'Connect the machine',
  setup_install_with_ai: 'Ask AI to set it up',
  setup_ai_install: 'Or ask your AI to install it',
  setup_ai_prompt:
    'Follow {{url}} to set up Vantorel on the target computer. Confirm the machine and existing installations first; reuse the bundled command when Desktop is present. Guide browser or pairing-code sign-in, check the machine is online, and run vantorel agent discover. If unsupported, update the existing installation or guide me back to Vantorel. Discovery does not prove a model can reply; explain missing steps and the explicit availability test in AI preparation. I authorize sign-in myself; do not ask for codes or keys. This request only connects the machine: do not send model tests, create rooms, require Skill, or install other AI.',
  setup_client_install_prompt:
    'Read {{url}}, install or update Vantorel on this computer, guide me through account confirmation and machine pairing, connect the available AI tools, and ask which other AI tools I want to connect.',
  setup_copy_prompt_to_computer_ai: 'Send this complete prompt to an AI on the target computer',
  setup_copy_install_prompt: 'Copy installation prompt',
  setup_copy_computer_address: 'Copy download address',
  setup_copy_failed: 'Copy failed. Select the text above to copy it manually.',
  setup_show_full_prompt: 'View full prompt',
  setup_view_ai: 'View AI',
  setup_manual_install_client: 'Install Client manually',
  setup_manual_install: '1. Install it yourself',
  setup_desktop_title: 'Install Vantorel on your computer',
  setup_desktop_instructions:
    'Open the download address on the Mac / Windows computer where AI will run and choose its installer. You do not need to download the computer installer onto your phone.',
  setup_desktop_sign_in:
    'Install and open Vantorel, then sign into the same account as your phone. Desktop includes the machine connection component; no separate Vantorel Client is needed. Your computer is normally linked after sign-in.',
  setup_desktop_trouble:
    'Machine missing? Check the account, network and whether Vantorel is running. If you paused the machine, resume it on that computer; reinstalling is unnecessary.',
  setup_server: 'Server / command-line setup',
  setup_server_intro:
    'For servers, SSH environments, or computers without Vantorel Desktop. Perform all steps on the target machine. If Desktop is installed, reuse its bundled command.',
  setup_terminal_hint:
    'Open Terminal on Mac / Linux or PowerShell on Windows. Follow the guide to prepare Node.js 18 or later, then run these commands. If using WSL, install in the environment where your AI runs.',
  setup_sign_in_choices: '2. Sign in for your environment',
  setup_browser_login:
    'Browser available: open the sign-in page shown in the terminal, sign into the same Vantorel account and confirm. Return to the terminal and check that the service started. A pairing code may not be needed.',
  setup_code_login:
    'On a server or without a browser: choose pairing in the setup guide and enter the displayed code on your phone, or scan the terminal QR code. Both sign-in methods also apply when an AI helps you install.',
  setup_environment_guide: 'Open the installation guide',
  setup_download_not_published: 'No installer has been published yet',
  setup_download_failed: 'Version information is unavailable',
  setup_open_failed: 'Could not open the link. Copy the address into your browser.',

  // Pairing
  setup_pair_code_placeholder: 'Pairing code or sharing link',
  setup_pair: 'Connect with a pairing code',
  setup_pair_instructions:
    'Use this when the target computer displays a Vantorel pairing code or QR code. Desktop normally links after signing into the same account without another scan.',
  setup_pair_input: 'Enter the pairing code from your computer',
  setup_scan_summary: 'Pairing QR code or machine-sharing QR code',
  setup_claim_refresh_failed:
    'Pairing was confirmed, but the machine list has not synced. Check the connection again; do not resubmit the code.',
  setup_claim_success: 'Pairing confirmed. Check whether the target machine is online.',
  setup_confirm_machine:
    'Confirm your target machine below, then check its AI. An online machine and usable AI are separate checks.',
  setup_check_connection: 'Installed — check connection',
  setup_have_code: 'My computer shows a code — connect',
  machine_code_placeholder: 'Paste a pairing code or machine invite link',
  machine_code_failed: 'Could not add machine. Check whether the code is correct or expired.',
  pair_failed: 'Pairing failed. Check that the token is correct.',
  pair_auth_expired: 'Your session expired. Sign in again, then scan the latest pairing code.',
  scan_machine_cta: 'Scan QR code',

  // An invitation to somebody’s machine
  setup_invite: 'Received a machine invitation',
  setup_invite_summary:
    'Accept access to someone else’s machine. You do not need Client on your own computer. This permission is separate from joining a room.',
  setup_invite_input: 'Paste the machine invitation link',
  setup_invite_invalid: 'This is not a valid machine invitation. Ask the owner for the full link.',
  setup_scan_invite: 'Scan invitation QR code',
  setup_preview_invite: 'Review and confirm invitation',
  setup_preview: 'Preview',

  // A code that is not for a machine
  setup_room_link: 'This is a room link',
  setup_room_link_hint:
    'This link joins a room; it does not connect or share a machine. Open the room confirmation page?',
  setup_authorization_code:
    'This is a sign-in or browser authorization code. Use the scanner above to review its authorization before continuing.',
} as const;
