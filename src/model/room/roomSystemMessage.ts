import type { RoomMessage } from './room';

type Said = Pick<RoomMessage, 'kind' | 'text'>;

/**
 * Patterns for the notices that the service writes, by the key of the text shown instead. The first
 * match counts. Names and reasons can contain anything a person types. The `\S` next to each `\s`
 * keeps the patterns fast: without it, a long run of spaces could be matched in so many ways that
 * the app would block for seconds.
 */
const ROOM_SYSTEM_MESSAGE_RULES = {
  spaces_system_room_renamed: [/^([\s\S]+?) changed the group chat name to “([\s\S]*)”\.$/],
  spaces_system_agent_joined_auto: [
    /^(.*?\S)\s+joined the Room and will automatically follow group messages\.$/,
    /^(.*?\S)\s*已加入群聊[，,]\s*将自动跟进群消息[。.]$/,
  ],
  spaces_system_agent_joined_mention: [
    /^(.*?\S)\s+joined the Room and will respond only when mentioned\.$/,
    /^(.*?\S)\s*已加入群聊[，,]\s*仅在被\s*@\s*时响应[。.]$/,
  ],
  spaces_system_agent_joined_paused: [
    /^(.*?\S)\s+joined the Room with work paused\.$/,
    /^(.*?\S)\s*已加入群聊[，,]\s*当前已暂停工作[。.]$/,
  ],
  spaces_system_agent_mode_auto: [
    /^(.*?\S)\s+changed work mode to automatically follow group messages\.$/,
    /^(.*?\S)\s*已改为自动跟进群消息[。.]$/,
  ],
  spaces_system_agent_mode_mention: [
    /^(.*?\S)\s+changed work mode to respond only when mentioned\.$/,
    /^(.*?\S)\s*已改为仅在被\s*@\s*时响应[。.]$/,
  ],
  spaces_system_agent_mode_paused: [
    /^(.*?\S)\s+changed work mode to paused\.$/,
    /^(.*?\S)\s*已改为暂停工作[。.]$/,
  ],
  spaces_system_agent_paused: [
    /^(.*?\S)\s+paused work\. Reason:\s+(\S.*)$/,
    /^(.*?\S)\s*暂停了工作[：:]\s*(\S.*)$/,
  ],
  spaces_system_agent_unavailable_offline: [
    /^(.*?)'s machine is offline and cannot respond to this message\.$/,
  ],
  spaces_system_agent_unavailable_paused: [
    /^(.*?\S)\s+is paused and will not respond to this message\.$/,
  ],
  spaces_system_agent_unavailable_recovering: [
    /^(.*?\S)\s+is recovering and cannot respond to this message yet\.$/,
  ],
  spaces_system_agent_unavailable: [
    /^(.*?\S)\s+is temporarily unable to respond to this message\.$/,
  ],
  spaces_system_member_removed: [
    /^(.*?\S)\s+was removed from (?:the Room|the group chat)\.$/,
    /^(.*?\S)\s*已被移出群聊[。.]$/,
  ],
  spaces_system_member_joined: [
    /^(.*?\S)\s+joined (?:the Room|the group chat)\.$/,
    /^(.*?\S)\s*已加入群聊[。.]$/,
  ],
  spaces_system_member_left: [
    /^(.*?\S)\s+left (?:the Room|the group chat)\.$/,
    /^(.*?\S)\s*已退出群聊[。.]$/,
  ],
};

type RuleKey = keyof typeof ROOM_SYSTEM_MESSAGE_RULES;
type Translate = (
  key: RuleKey,
  values: { name: string; reason: string; roomName: string },
) => string;

const ROOM_SYSTEM_HIDDEN_PATTERN = /^.*?\S\s+updated the space settings\.$/;

export const isHiddenRoomSystemMessage = ({ kind, text }: Said): boolean =>
  kind === 'system' && ROOM_SYSTEM_HIDDEN_PATTERN.test(text.trim());

function readNotice(text: string) {
  for (const key of Object.keys(ROOM_SYSTEM_MESSAGE_RULES) as RuleKey[]) {
    for (const pattern of ROOM_SYSTEM_MESSAGE_RULES[key]) {
      const [, who = '', rest = ''] = pattern.exec(text) ?? [];
      const name = who.trim();
      // The second group of a pattern is a reason or a room's new name.
      if (name) return { key, values: { name, reason: rest.trim(), roomName: rest } };
    }
  }
  return null;
}

/** A notice of the service in the reader's language. An unknown notice stays as it is. */
export function formatRoomSystemMessage(message: Said, t: Translate): string {
  const text = message.text.trim();
  const notice = message.kind === 'system' ? readNotice(text) : null;
  return notice ? t(notice.key, notice.values) : text;
}

const AGENT_SILENT = /^spaces_system_agent_(paused|unavailable.*)$/;

/** Whether the service reports that an agent has stopped working or won't answer. People wait for that answer. */
export const isAgentSilentNotice = ({ kind, text }: Said): boolean =>
  kind === 'system' && AGENT_SILENT.test(readNotice(text.trim())?.key ?? '');
