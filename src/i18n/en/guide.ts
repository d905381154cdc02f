import { PUBLIC_SITE_URL } from '@/service/settings';

/** The documentation page: from installing to the first message, and daily use. */
export const guide = {
  // The page
  docs_page_title: 'Documentation',
  docs_back_home: 'Back to Home',
  docs_nav_start: 'Start',
  docs_nav_agents: 'Use Agents',
  docs_nav_capabilities: 'Core Capabilities',
  docs_nav_support: 'Troubleshooting',
  docs_overview_badge: 'For everyone, not only developers',
  docs_overview_title: 'Connect your first computer',
  docs_overview_intro:
    'Install the desktop app and sign in; it sets up everything that the computer needs. Then choose that computer on your phone, in a browser or on the desktop, and put its Agents to work.',

  // Installing
  docs_download_desktop: 'Download the desktop app',
  docs_desktop_image_alt: 'The desktop app with a connected computer',
  docs_desktop_install_title: 'Desktop install',
  docs_desktop_install_intro: `Download the installer from ${PUBLIC_SITE_URL} on the computer where your Agents will run.`,
  docs_desktop_title: 'Install the desktop app',
  docs_desktop_intro:
    'When you sign in, the app adds the computer to your account and checks what your Agents need to run.',
  docs_desktop_step1_title: 'Download and sign in',
  docs_desktop_step1_desc:
    'Install the app, open it and sign in with the account that you use on your phone.',
  docs_desktop_step2_title: 'Let it set itself up',
  docs_desktop_step2_desc:
    'The app prepares the local client, the background connection and the runtime, and looks for Agent tools. You only need to wait.',
  docs_desktop_step3_title: 'Use it from any device',
  docs_desktop_step3_desc:
    'Choose the computer on your phone, in a browser or on the desktop, and start a conversation.',
  docs_desktop_tip: 'Setting up a server? Use the command line and pair it with a code.',
  docs_method_desktop_title: 'Desktop app',
  docs_method_desktop_desc: 'For a Mac or a Windows computer. Choose this if you are not sure.',
  docs_method_cli_title: 'Command line',
  docs_method_cli_desc: 'For Linux, servers, NAS devices and machines without a screen.',
  docs_method_ai_title: 'Ask an AI',
  docs_method_ai_desc:
    'An AI that can run commands on the computer can follow the installation guide for you.',
  docs_cli_install_title: 'Command-line install',
  docs_cli_install_intro:
    'Use the command line on Linux, on servers, on NAS devices, over SSH and wherever there is no screen. It needs Node.js 18 or later.',

  // Signing in and pairing
  docs_login_pairing_title: 'Sign-in and pairing',
  docs_login_pairing_desc:
    'Phone, browser and desktop share one account. A computer with the desktop app joins it when you sign in there. A machine without the app joins with a QR code or a pairing code.',
  docs_login_pairing_step_desktop_title: 'Sign in on the desktop',
  docs_login_pairing_step_desktop_desc:
    'Open the desktop app and sign in. The computer is linked to your account; there is nothing to scan.',
  docs_login_pairing_step_cli_title: 'Pair a command-line machine',
  docs_login_pairing_step_cli_desc:
    'Run vantorel on the machine. Scan its QR code with your phone or enter the pairing code that begins with vt-.',
  docs_login_pairing_step_online_title: 'Check that it is online',
  docs_login_pairing_step_online_desc:
    'Open My Machines. A machine that shows Online is ready to work.',
  docs_login_pairing_tip:
    'A machine stays paired. Run vantorel pair again only if you removed the machine, changed accounts or its pairing became invalid. For other problems, start with vantorel status and the logs.',
  docs_mobile_app_title: 'Phone App / Web control',
  docs_mobile_app_desc:
    'Your Agents run on your computer, not on your phone. Close the app or switch devices, and they keep working.',
  docs_mobile_app_image_alt: 'An Agent conversation on a phone',
  docs_mobile_app_card_title: 'The same conversation everywhere',
  docs_mobile_app_card_desc:
    'Messages, progress and files follow your account to the phone, the browser and the desktop.',
  docs_mobile_app_rooms_title: 'Group chats',
  docs_mobile_app_rooms_desc:
    'Create a group chat under Chat, and invite people and Agents to work together. People without the app can join in a browser.',
  docs_mobile_app_calls_title: 'Voice calls',
  docs_mobile_app_calls_desc:
    'On your phone, open Projects, tap the phone icon at the top left and say what you need.',

  // The first message
  docs_first_message_title: 'Send your first message',
  docs_first_message_intro: 'Choose a machine, choose an Agent and say what you need.',
  docs_first_step1_title: 'Choose a machine',
  docs_first_step1_desc: 'Create a project on a machine that is online.',
  docs_first_step2_title: 'Choose an Agent and a working directory',
  docs_first_step2_desc:
    'Choose the Agent that you want, and check that it works in the right project directory.',
  docs_first_step3_title: 'Send your task',
  docs_first_step3_desc:
    'Write as you would in a chat. The reply and each step appear as they happen.',
  docs_first_step4_title: 'Carry on from your phone',
  docs_first_step4_desc:
    'Open the conversation on your phone at any time to follow the work, answer a question or add instructions.',

  docs_chat_image_alt: 'A conversation with replies, progress and tool calls',

  // Agents
  docs_codex_title: 'Use Codex',
  docs_codex_desc:
    'Codex suits engineering work: understanding a code base, changing it and running its tests.',
  docs_codex_step_install_title: 'Prepare Codex on the computer',
  docs_codex_step_install_desc:
    'Install the Codex command-line tool on the target computer and sign in. Check that codex starts in a terminal.',
  docs_codex_step_machine_title: 'Choose Codex in Vantorel',
  docs_codex_step_machine_desc: 'Choose an online machine, Codex and a working directory.',
  docs_codex_step_run_title: 'Send engineering work',
  docs_codex_step_run_desc:
    'Ask for a bug fix, a new feature or an explanation of the code. You see the commands that Codex runs.',
  docs_codex_tip:
    'Codex is not in the list? Check that codex starts in a terminal on that computer, then refresh Agent detection or restart Vantorel there.',
  docs_claude_code_title: 'Use Claude Code',
  docs_claude_code_desc:
    'Use Claude Code on your computer from any device. Its installation, sign-in and account stay with Claude Code.',
  docs_claude_code_step_install_title: 'Prepare Claude Code on the computer',
  docs_claude_code_step_install_desc:
    'Install Claude Code on the target computer and sign in. Check that claude starts in a terminal.',
  docs_claude_code_step_machine_title: 'Choose Claude Code in Vantorel',
  docs_claude_code_step_machine_desc:
    'Choose an online machine, Claude Code and a working directory.',
  docs_claude_code_step_run_title: 'Continue from any device',
  docs_claude_code_step_run_desc:
    'Send your task, then open the same conversation on your phone, in a browser or on the desktop.',
  docs_claude_code_tip:
    'Claude Code is not in the list? Check that claude starts in a terminal on that computer, then refresh Agent detection or restart Vantorel there.',
  docs_other_agents_title: 'Other Agents',
  docs_other_agents_desc: 'OpenCode, Cursor Agent and other local Agents work the same way.',
  docs_other_agents_card_supported_title: 'One list for all of them',
  docs_other_agents_card_supported_desc:
    'Vantorel looks for the commands of the Agents it supports and lists those that it finds on the machine.',
  docs_other_agents_card_local_title: 'Make it run locally first',
  docs_other_agents_card_local_desc:
    'Install the Agent on the target computer, sign in and check that it replies in a terminal.',
  docs_other_agents_card_refresh_title: 'Refresh after installing',
  docs_other_agents_card_refresh_desc:
    'A new Agent does not appear? Refresh Agent detection on the machine.',

  // Files, projects and skills
  docs_files_title: 'Files and attachments',
  docs_files_intro:
    'Find project files, attachments and results in one place. Browse, search and preview them, download a file or a whole folder as ZIP, or upload from your phone.',
  docs_files_image_alt: 'Project files on a phone',
  docs_files_card_title: 'Files in a conversation',
  docs_files_card_desc:
    'Point the Agent to a file with an @ reference. Preview Markdown, edit it or export it as PDF.',
  docs_projects_sessions_title: 'Projects and sessions',
  docs_projects_sessions_desc:
    'A project is a folder on a machine. Each session in it is one conversation with one Agent.',
  docs_projects_sessions_card_workdir_title: 'The folder is the project',
  docs_projects_sessions_card_workdir_desc:
    'All sessions of a project work on the files in its working directory.',
  docs_projects_sessions_card_session_title: 'A session keeps the whole story',
  docs_projects_sessions_card_session_desc:
    'Messages, tool calls and results stay together. Open a session from the list to continue where you left off.',
  docs_projects_sessions_card_context_title: 'Another Agent, another session',
  docs_projects_sessions_card_context_desc:
    'Switching Agents starts a new session, so that their contexts do not mix.',
  docs_skills_title: 'Native Agent capabilities',
  docs_skills_desc:
    'Use the skills and plugins that your Agents already have, straight from the chat.',
  docs_skills_card_install_title: 'Install in the Agent',
  docs_skills_card_install_desc:
    'Vantorel has no skill market of its own. Install and manage skills in the Agent itself.',
  docs_skills_card_call_title: 'Call from the chat',
  docs_skills_card_call_desc:
    'Open the plus menu and choose a capability. It is added to your draft, and you decide when to send it.',
  docs_skills_card_repair_title: 'Repair in the Agent',
  docs_skills_card_repair_desc:
    'A capability is missing or fails? Check it in the Agent itself, then refresh the list in Vantorel.',
  docs_skills_arch_tip:
    'Vantorel reads only the name, description, source and call of a skill. Its contents, scripts and local paths stay on the computer.',

  // Devices and machines
  docs_multi_device_title: 'Multi-device control',
  docs_multi_device_desc:
    'Open the same session on any device while the task runs on its computer.',
  docs_multi_device_image_alt: 'One session on a phone and on a desktop',
  docs_multi_device_card_title: 'Switch devices during a task',
  docs_multi_device_card_desc:
    'Read the output, add instructions and download files, wherever you are.',
  docs_status_sync_title: 'Notifications and status sync',
  docs_status_sync_desc:
    'Connections, messages, progress and file transfers show the same state on all your devices.',
  docs_status_sync_card_connection_title: 'Connection',
  docs_status_sync_card_connection_desc:
    'See whether Vantorel is connecting, syncing or sending, and whether the network or the machine is the problem.',
  docs_status_sync_card_progress_title: 'Progress',
  docs_status_sync_card_progress_desc: 'Follow replies and tool calls while the Agent works.',
  docs_status_sync_card_errors_title: 'Errors',
  docs_status_sync_card_errors_desc:
    'A failure shows where it happened: at the message, the tool call or the machine.',
  docs_status_sync_tip: 'The notify event of custom Agents is reserved. Do not use it yet.',
  docs_machine_management_title: 'Machine management',
  docs_machine_management_desc:
    'See all machines of your account with their state, system, version and Agents. Rename a machine, share it or remove it.',
  docs_machine_card_status_title: 'Status and version',
  docs_machine_card_status_desc:
    'Check whether a machine is online and whether its Vantorel version is up to date.',
  docs_machine_card_agents_title: 'Agents and models',
  docs_machine_card_agents_desc:
    'Vantorel detects the Agents on a machine and their models. Refresh the list after installing a new one.',
  docs_machine_card_share_title: 'Shared access',
  docs_machine_card_share_desc:
    'Invite people to use a machine with a link or a QR code, and choose how long their access lasts. They can run Agents and commands on the machine, so invite only people you trust.',

  // Help
  docs_troubleshooting_title: 'Troubleshooting',
  docs_troubleshooting_intro2:
    'Look at the state of the desktop app first. On a machine without it, run vantorel status.',
  docs_fix_offline_title: 'The machine is offline',
  docs_fix_offline_desc: `Make sure that the computer is awake, that the desktop app or the background service is running, and that the computer can reach ${PUBLIC_SITE_URL}.`,
  docs_fix_agent_title: 'The Agent is unavailable',
  docs_fix_agent_desc:
    'Check in a terminal on the computer that the Agent starts and is signed in. Then refresh Agent detection.',
  docs_fix_upgrade_title: 'The upgrade fails',
  docs_fix_upgrade_desc:
    'Run npm uninstall -g vantorel on the machine, then npm install -g vantorel@latest.',
  docs_customer_support_title: 'Human support',
  docs_customer_support_desc:
    'Still stuck? Write to us. A screenshot, the state of the machine and the error text help us find the cause.',
  docs_customer_support_qr_title: 'Contact us on WeCom',
  docs_customer_support_qr_desc: 'Scan the QR code to chat with our support team.',
  docs_customer_support_qr_alt: 'QR code of the support team',
  docs_customer_support_cta: 'Open support',
} as const;
