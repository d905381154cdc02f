/*
 * Defines the guide's table of contents and the rows of its lists, all as message keys. The key
 * types are derived from `DOC_SECTIONS`, so that table is the one place where a section gets its
 * key, title and position; articles, links and the lookup of the current section all build on it.
 * The lists use a row's first element, the title or the code, as the React key too, so it must be
 * unique within its table.
 */
import type { PlainMessageKey } from '@/i18n/keys';

/** A title and its text. */
export type Row = readonly [title: PlainMessageKey, text: PlainMessageKey];
/** A piece of code and its meaning. */
export type Term = readonly [code: string, text: PlainMessageKey];

/**
 * The order counts: `sections.ts` flattens these groups into one list, and `sectionAt` takes the
 * last entry above the reading line, so the entries must follow the order on the page.
 * `desktop-install` is also its answer when no section has been reached, which suits the first
 * entry. A section's key serves as the fragment in links, such as `#files`, so a renamed key needs
 * an entry in `formerNames` to keep old links working.
 */
export const DOC_SECTIONS = [
  {
    key: 'start',
    titleKey: 'docs_nav_start',
    items: [
      { key: 'desktop-install', titleKey: 'docs_desktop_install_title' },
      { key: 'cli-install', titleKey: 'docs_cli_install_title' },
      { key: 'login-pairing', titleKey: 'docs_login_pairing_title' },
      { key: 'mobile-app', titleKey: 'docs_mobile_app_title' },
      { key: 'first-message', titleKey: 'docs_first_message_title' },
    ],
  },
  {
    key: 'agents',
    titleKey: 'docs_nav_agents',
    items: [
      { key: 'codex', titleKey: 'docs_codex_title' },
      { key: 'claude-code', titleKey: 'docs_claude_code_title' },
      { key: 'other-agents', titleKey: 'docs_other_agents_title' },
      { key: 'custom-agent', titleKey: 'docs_custom_agent_title' },
    ],
  },
  {
    key: 'capabilities',
    titleKey: 'docs_nav_capabilities',
    items: [
      { key: 'files', titleKey: 'docs_files_title' },
      { key: 'projects-sessions', titleKey: 'docs_projects_sessions_title' },
      { key: 'skills', titleKey: 'docs_skills_title' },
      { key: 'multi-device', titleKey: 'docs_multi_device_title' },
      { key: 'status-sync', titleKey: 'docs_status_sync_title' },
      { key: 'machines', titleKey: 'docs_machine_management_title' },
    ],
  },
  {
    key: 'support',
    titleKey: 'docs_nav_support',
    items: [
      { key: 'troubleshooting', titleKey: 'docs_troubleshooting_title' },
      { key: 'customer-support', titleKey: 'docs_customer_support_title' },
    ],
  },
] as const;

/**
 * Relies on `as const` above. Without it, the keys would widen to `string`, and a misspelt section
 * or group could no longer be caught by the type check.
 */
export type DocGroup = (typeof DOC_SECTIONS)[number];
/**
 * The groups have tuples of different lengths and contents; indexing by `number` joins the items
 * of all groups into one union.
 */
type DocItem = DocGroup['items'][number];
/**
 * The union of all section keys, from `'desktop-install'` to `'customer-support'`. A new item
 * above extends it, and `ARTICLES` then doesn't compile until it has an entry for that key.
 */
export type DocKey = DocItem['key'];

/**
 * Shown with numbers taken from the position, so moving a row renumbers the steps. The digits in
 * the keys have no effect on that.
 */
export const DESKTOP_STEPS: Row[] = [
  ['docs_desktop_step1_title', 'docs_desktop_step1_desc'],
  ['docs_desktop_step2_title', 'docs_desktop_step2_desc'],
  ['docs_desktop_step3_title', 'docs_desktop_step3_desc'],
];

export const LOGIN_PAIRING_STEPS: Row[] = [
  ['docs_login_pairing_step_desktop_title', 'docs_login_pairing_step_desktop_desc'],
  ['docs_login_pairing_step_cli_title', 'docs_login_pairing_step_cli_desc'],
  ['docs_login_pairing_step_online_title', 'docs_login_pairing_step_online_desc'],
];

export const MOBILE_APP_CARDS: Row[] = [
  ['docs_mobile_app_rooms_title', 'docs_mobile_app_rooms_desc'],
  ['docs_mobile_app_calls_title', 'docs_mobile_app_calls_desc'],
];

export const FIRST_MESSAGE_STEPS: Row[] = [
  ['docs_first_step1_title', 'docs_first_step1_desc'],
  ['docs_first_step2_title', 'docs_first_step2_desc'],
  ['docs_first_step3_title', 'docs_first_step3_desc'],
  ['docs_first_step4_title', 'docs_first_step4_desc'],
];

/**
 * Each title must be the `titleKey` of a section, because `Overview` finds the link's target by
 * it. The texts are the same keys that open the two articles, so a new wording appears in both
 * places. `other-agents` and `custom-agent` have no card here.
 */
export const AGENT_OVERVIEW_CARDS: Row[] = [
  ['docs_codex_title', 'docs_codex_desc'],
  ['docs_claude_code_title', 'docs_claude_code_desc'],
];

export const CODEX_AGENT_STEPS: Row[] = [
  ['docs_codex_step_install_title', 'docs_codex_step_install_desc'],
  ['docs_codex_step_machine_title', 'docs_codex_step_machine_desc'],
  ['docs_codex_step_run_title', 'docs_codex_step_run_desc'],
];

export const CLAUDE_CODE_AGENT_STEPS: Row[] = [
  ['docs_claude_code_step_install_title', 'docs_claude_code_step_install_desc'],
  ['docs_claude_code_step_machine_title', 'docs_claude_code_step_machine_desc'],
  ['docs_claude_code_step_run_title', 'docs_claude_code_step_run_desc'],
];

export const OTHER_AGENT_CARDS: Row[] = [
  ['docs_other_agents_card_supported_title', 'docs_other_agents_card_supported_desc'],
  ['docs_other_agents_card_local_title', 'docs_other_agents_card_local_desc'],
  ['docs_other_agents_card_refresh_title', 'docs_other_agents_card_refresh_desc'],
];

/**
 * Has one card for each section of the `capabilities` group, in the same order, and nothing
 * enforces this. A new section needs a row here to appear in the overview, and a row whose title
 * matches no section is dropped without an error.
 */
export const CAPABILITY_CARDS: Row[] = [
  ['docs_files_title', 'docs_files_intro'],
  ['docs_projects_sessions_title', 'docs_projects_sessions_desc'],
  ['docs_skills_title', 'docs_skills_desc'],
  ['docs_multi_device_title', 'docs_multi_device_desc'],
  ['docs_status_sync_title', 'docs_status_sync_desc'],
  ['docs_machine_management_title', 'docs_machine_management_desc'],
];

export const PROJECT_SESSION_CARDS: Row[] = [
  ['docs_projects_sessions_card_workdir_title', 'docs_projects_sessions_card_workdir_desc'],
  ['docs_projects_sessions_card_session_title', 'docs_projects_sessions_card_session_desc'],
  ['docs_projects_sessions_card_context_title', 'docs_projects_sessions_card_context_desc'],
];

export const SKILL_CARDS: Row[] = [
  ['docs_skills_card_install_title', 'docs_skills_card_install_desc'],
  ['docs_skills_card_call_title', 'docs_skills_card_call_desc'],
  ['docs_skills_card_repair_title', 'docs_skills_card_repair_desc'],
];

export const STATUS_SYNC_CARDS: Row[] = [
  ['docs_status_sync_card_connection_title', 'docs_status_sync_card_connection_desc'],
  ['docs_status_sync_card_progress_title', 'docs_status_sync_card_progress_desc'],
  ['docs_status_sync_card_errors_title', 'docs_status_sync_card_errors_desc'],
];

export const MACHINE_MANAGEMENT_CARDS: Row[] = [
  ['docs_machine_card_status_title', 'docs_machine_card_status_desc'],
  ['docs_machine_card_agents_title', 'docs_machine_card_agents_desc'],
  ['docs_machine_card_share_title', 'docs_machine_card_share_desc'],
];

export const SUPPORT_CARDS: Row[] = [
  ['docs_fix_offline_title', 'docs_fix_offline_desc'],
  ['docs_fix_agent_title', 'docs_fix_agent_desc'],
  ['docs_fix_upgrade_title', 'docs_fix_upgrade_desc'],
];

/**
 * The first element is shown as it stands and never translated; only the second is a message key.
 * Arguments such as `-n 100` are part of the displayed text.
 */
export const CLI_COMMANDS: Term[] = [
  ['vantorel', 'docs_cmd_smart_start'],
  ['vantorel pair', 'docs_cmd_pair'],
  ['vantorel start', 'docs_cmd_start'],
  ['vantorel stop', 'docs_cmd_stop'],
  ['vantorel status', 'docs_cmd_status'],
  ['vantorel logs -n 100', 'docs_cmd_logs'],
  ['vantorel upgrade', 'docs_cmd_upgrade'],
];

export const CLI_FLAGS: Term[] = [
  ['--api', 'docs_cli_flag_api_desc'],
  ['--name', 'docs_cli_flag_name_desc'],
  ['--version', 'docs_cli_flag_version_desc'],
];
