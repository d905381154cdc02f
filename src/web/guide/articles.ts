/*
 * Holds the guide's content as data: each section has a list of blocks in reading order, and a
 * block names message keys, tables, pictures or code instead of holding translated wording. The
 * `kind` of a block decides which other fields it has. `ARTICLES` is a full record over `DocKey`,
 * so a section added to `DOC_SECTIONS` without an article fails the type check.
 * `GROUP_INTRODUCTIONS` is partial, and the `support` group has no entry, so its readers must
 * handle `undefined`.
 */
import type { PlainMessageKey } from '@/i18n/keys';
import { VANTOREL_CLI_INSTALL_COMMAND } from '@/machines/setup/setupAddresses';
import * as agent from '@/web/guide/customAgent';
import * as docs from '@/web/guide/docsTables';
import type { PictureName } from '@/web/guide/pictures';

/**
 * These keys are joined to the phone picture's block by an intersection, so all three are required
 * there. A wide picture doesn't use this type: it has its own `alt` and neither title nor text.
 */
interface Captioned {
  title: PlainMessageKey;
  text: PlainMessageKey;
  /** The picture's description for screen readers. */
  alt: PlainMessageKey;
}

/** A part of the guide's text. */
export type Block =
  | { kind: 'eyebrow' | 'heading' | 'subheading' | 'text' | 'tip'; text: PlainMessageKey }
  | { kind: 'steps' | 'cards'; rows: docs.Row[] }
  /** Each card links to the section that has the same title. */
  | { kind: 'overview'; rows: docs.Row[] }
  | { kind: 'terms'; terms: docs.Term[] }
  | { kind: 'list'; items: PlainMessageKey[] }
  | { kind: 'code'; code: string; testID?: string }
  | { kind: 'methods' | 'download' | 'support' }
  | { kind: 'wide-picture'; picture: PictureName; alt: PlainMessageKey }
  | ({
      /**
       * The optional fields give three layouts. `mobile-app` sets neither and gets a lone phone
       * after the text, `files` sets `mirrored` and gets the phone first, and `multi-device` sets
       * `behind: 'desktop'` and gets the phone in front of a computer's screen.
       */
      kind: 'phone-picture';
      /**
       * Must be a key of `pictures`, so a misspelt name fails the type check instead of leaving a
       * gap on the page.
       */
      picture: PictureName;
      /** A computer's screen behind the phone's. */
      behind?: PictureName;
      /** Whether the picture is to the left of the text. */
      mirrored?: boolean;
    } & Captioned);

/**
 * The return type is needed in these helpers: without it, `kind` would widen to `string` and the
 * result would no longer fit `Block[]`. Kinds without a helper, such as `eyebrow` or `code`, are
 * written out as objects.
 */
const text = (key: PlainMessageKey): Block => ({ kind: 'text', text: key });
/**
 * Takes a message key, not wording: `heading('docs_cli_title')` gives `{ kind: 'heading', text:
 * 'docs_cli_title' }`, and a key that doesn't exist is a type error.
 */
const heading = (key: PlainMessageKey): Block => ({ kind: 'heading', text: key });
const subheading = (key: PlainMessageKey): Block => ({ kind: 'subheading', text: key });
/**
 * A tip may stand anywhere in an article. `custom-agent` has two between its other blocks.
 */
const tip = (key: PlainMessageKey): Block => ({ kind: 'tip', text: key });
/**
 * The block keeps the given array itself, not a copy, so a change to the block's rows would also
 * change the table in `docsTables`. `Steps` numbers the rows by position, so their order carries
 * meaning.
 */
const steps = (rows: docs.Row[]): Block => ({ kind: 'steps', rows });
/**
 * Takes the same rows as `steps`, but `Cards` shows them without numbers. An `overview` has these
 * rows too, yet stays a separate kind because its titles must match those of sections.
 */
const cards = (rows: docs.Row[]): Block => ({ kind: 'cards', rows });

/** The introduction of a group of sections. */
export const GROUP_INTRODUCTIONS: Partial<Record<docs.DocGroup['key'], Block>> = {
  start: { kind: 'methods' },
  agents: { kind: 'overview', rows: docs.AGENT_OVERVIEW_CARDS },
  capabilities: { kind: 'overview', rows: docs.CAPABILITY_CARDS },
};

/** The text of each section. */
export const ARTICLES: Record<docs.DocKey, Block[]> = {
  'desktop-install': [
    text('docs_desktop_install_intro'),
    heading('docs_desktop_title'),
    text('docs_desktop_intro'),
    steps(docs.DESKTOP_STEPS),
    { kind: 'download' },
    { kind: 'wide-picture', picture: 'machines', alt: 'docs_desktop_image_alt' },
    tip('docs_desktop_tip'),
  ],
  'cli-install': [
    text('docs_cli_install_intro'),
    heading('docs_cli_title'),
    { kind: 'code', code: VANTOREL_CLI_INSTALL_COMMAND },
    text('docs_cli_intro2'),
    text('docs_cli_intro'),
    { kind: 'eyebrow', text: 'docs_cli_ref' },
    subheading('docs_cli_commands_title'),
    { kind: 'terms', terms: docs.CLI_COMMANDS },
    subheading('docs_cli_flags_title'),
    { kind: 'terms', terms: docs.CLI_FLAGS },
    tip('docs_cli_note'),
  ],
  'login-pairing': [
    text('docs_login_pairing_desc'),
    steps(docs.LOGIN_PAIRING_STEPS),
    tip('docs_login_pairing_tip'),
  ],
  'mobile-app': [
    text('docs_mobile_app_desc'),
    {
      kind: 'phone-picture',
      picture: 'conversation',
      title: 'docs_mobile_app_card_title',
      text: 'docs_mobile_app_card_desc',
      alt: 'docs_mobile_app_image_alt',
    },
    cards(docs.MOBILE_APP_CARDS),
  ],
  'first-message': [text('docs_first_message_intro'), steps(docs.FIRST_MESSAGE_STEPS)],
  codex: [text('docs_codex_desc'), steps(docs.CODEX_AGENT_STEPS), tip('docs_codex_tip')],
  'claude-code': [
    text('docs_claude_code_desc'),
    steps(docs.CLAUDE_CODE_AGENT_STEPS),
    tip('docs_claude_code_tip'),
  ],
  'other-agents': [text('docs_other_agents_desc'), cards(docs.OTHER_AGENT_CARDS)],
  'custom-agent': [
    text('docs_custom_agent_intro2'),
    cards([
      ['docs_custom_agent_card_caps_title', 'docs_custom_agent_card_caps_desc'],
      ['docs_custom_agent_card_run_title', 'docs_custom_agent_card_run_desc'],
      ['docs_custom_agent_card_events_title', 'docs_custom_agent_card_events_desc'],
    ]),
    heading('docs_custom_agent_flow_title'),
    text('docs_custom_agent_flow_desc'),
    { kind: 'code', code: agent.CUSTOM_AGENT_FLOW },
    heading('docs_custom_agent_events_title'),
    text('docs_custom_agent_events_desc'),
    { kind: 'terms', terms: agent.CUSTOM_AGENT_EVENT_TABLE },
    tip('docs_custom_agent_first_event_tip'),
    heading('docs_custom_agent_resume_title'),
    text('docs_custom_agent_resume_desc'),
    heading('docs_custom_agent_attachments_title'),
    text('docs_custom_agent_attachments_desc'),
    heading('docs_custom_agent_boundaries_title'),
    { kind: 'list', items: agent.CUSTOM_AGENT_BOUNDARIES },
    text('docs_custom_agent_intro'),
    heading('docs_custom_agent_proto_title'),
    {
      kind: 'list',
      items: [
        'docs_custom_agent_proto_caps',
        'docs_custom_agent_proto_run',
        'docs_custom_agent_proto_events',
      ],
    },
    heading('docs_custom_agent_register_title'),
    { kind: 'code', code: agent.CUSTOM_AGENT_REGISTER },
    tip('docs_custom_agent_tip'),
    heading('docs_custom_agent_node_demo'),
    text('docs_custom_agent_node_intro'),
    { kind: 'code', code: agent.CUSTOM_AGENT_MINIMAL_SAMPLE, testID: 'docs-sample-agent' },
    text('docs_custom_agent_arch_tip'),
  ],
  files: [
    text('docs_files_intro'),
    {
      kind: 'phone-picture',
      picture: 'files',
      mirrored: true,
      title: 'docs_files_card_title',
      text: 'docs_files_card_desc',
      alt: 'docs_files_image_alt',
    },
  ],
  'projects-sessions': [text('docs_projects_sessions_desc'), cards(docs.PROJECT_SESSION_CARDS)],
  skills: [text('docs_skills_desc'), cards(docs.SKILL_CARDS), tip('docs_skills_arch_tip')],
  'multi-device': [
    text('docs_multi_device_desc'),
    {
      kind: 'phone-picture',
      picture: 'conversation',
      behind: 'desktop',
      title: 'docs_multi_device_card_title',
      text: 'docs_multi_device_card_desc',
      alt: 'docs_multi_device_image_alt',
    },
  ],
  'status-sync': [
    text('docs_status_sync_desc'),
    cards(docs.STATUS_SYNC_CARDS),
    tip('docs_status_sync_tip'),
  ],
  machines: [text('docs_machine_management_desc'), cards(docs.MACHINE_MANAGEMENT_CARDS)],
  troubleshooting: [text('docs_troubleshooting_intro2'), cards(docs.SUPPORT_CARDS)],
  'customer-support': [text('docs_customer_support_desc'), { kind: 'support' }],
};
