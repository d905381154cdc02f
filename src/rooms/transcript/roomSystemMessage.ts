import type { RoomMessage } from '@/model/room';

type Said = Pick<RoomMessage, 'kind' | 'text'>;

/** The sentences that the service writes, by the text that stands for each. The first match holds. */
const ROOM_SYSTEM_MESSAGE_RULES = {
  spaces_system_room_renamed: [/^([\s\S]+?) changed the group chat name to “([\s\S]*)”\.$/],
  spaces_system_agent_joined_auto: [
    /^(.*?)\s+joined the Room and will automatically follow group messages\.$/,
    /^(.*?)\s*已加入群聊[，,]\s*将自动跟进群消息[。.]$/,
  ],
  spaces_system_agent_joined_mention: [
    /^(.*?)\s+joined the Room and will respond only when mentioned\.$/,
    /^(.*?)\s*已加入群聊[，,]\s*仅在被\s*@\s*时响应[。.]$/,
  ],
  spaces_system_agent_joined_paused: [
    /^(.*?)\s+joined the Room with work paused\.$/,
    /^(.*?)\s*已加入群聊[，,]\s*当前已暂停工作[。.]$/,
  ],
  spaces_system_agent_mode_auto: [
    /^(.*?)\s+changed work mode to automatically follow group messages\.$/,
    /^(.*?)\s*已改为自动跟进群消息[。.]$/,
  ],
  spaces_system_agent_mode_mention: [
    /^(.*?)\s+changed work mode to respond only when mentioned\.$/,
    /^(.*?)\s*已改为仅在被\s*@\s*时响应[。.]$/,
  ],
  spaces_system_agent_mode_paused: [
    /^(.*?)\s+changed work mode to paused\.$/,
    /^(.*?)\s*已改为暂停工作[。.]$/,
  ],
  spaces_system_agent_paused: [
    /^(.*?)\s+paused work\. Reason:\s+(.+)$/,
    /^(.*?)\s*暂停了工作[：:]\s*(.+)$/,
  ],
  spaces_system_agent_unavailable_offline: [
    /^(.*?)'s machine is offline and cannot respond to this message\.$/,
  ],
  spaces_system_agent_unavailable_paused: [
    /^(.*?)\s+is paused and will not respond to this message\.$/,
  ],
  spaces_system_agent_unavailable_recovering: [
    /^(.*?)\s+is recovering and cannot respond to this message yet\.$/,
  ],
  spaces_system_agent_unavailable: [/^(.*?)\s+is temporarily unable to respond to this message\.$/],
  spaces_system_member_removed: [
    /^(.*?)\s+was removed from (?:the Room|the group chat)\.$/,
    /^(.*?)\s*已被移出群聊[。.]$/,
  ],
  spaces_system_member_joined: [
    /^(.*?)\s+joined (?:the Room|the group chat)\.$/,
    /^(.*?)\s*已加入群聊[。.]$/,
  ],
  spaces_system_member_left: [
    /^(.*?)\s+left (?:the Room|the group chat)\.$/,
    /^(.*?)\s*已退出群聊[。.]$/,
  ],
};

type RuleKey = keyof typeof ROOM_SYSTEM_MESSAGE_RULES;
type Translate = (
  key: RuleKey,
  values: { name: string; reason: string; roomName: string },
) => string;

const ROOM_SYSTEM_HIDDEN_PATTERN = /^.*?\s+updated the space settings\.$/;

export const isHiddenRoomSystemMessage = ({ kind, text }: Said): boolean =>
  kind === 'system' && ROOM_SYSTEM_HIDDEN_PATTERN.test(text.trim());

/** A notice of the service in the reader's language; one that is not known stays as it is. */
export function formatRoomSystemMessage(message: Said, t: Translate): string {
  const text = message.text.trim();
  if (message.kind !== 'system') return text;
  for (const key of Object.keys(ROOM_SYSTEM_MESSAGE_RULES) as RuleKey[]) {
    for (const pattern of ROOM_SYSTEM_MESSAGE_RULES[key]) {
      const [, who = '', rest = ''] = pattern.exec(text) ?? [];
      const name = who.trim();
      if (name) return t(key, { name, reason: rest.trim(), roomName: rest });
    }
  }
  return text;
}
