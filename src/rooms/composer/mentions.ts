import { findMentions } from '@/model/room/findMentions';
import type { RoomMember } from '@/model/room/room';
import { changeBetween, movePlace } from '@/model/text/textChange';
import type { RoomDraftMention } from '@/storage/documents/roomDrafts';

export interface TextSelection {
  start: number;
  end: number;
}

const TRAILING_QUERY = /@([^\s@]*)$/;

/**
 * Whether the last change has replaced letters by Chinese ones, and added an "@". An input method does so in one step:
 * "da jia hao" becomes "大家好@".
 */
const isConverted = (previous: string, next: string): boolean =>
  /[\u0080-\uffff]@$/.test(next) && !previous.startsWith(next.slice(0, -1));

/**
 * Whether the person has just typed an "@" at the end of the text. Elsewhere, an "@" doesn't open
 * the picker.
 */
export const shouldOpenMentionPicker = (previous: string, next: string): boolean =>
  next.endsWith('@') &&
  !previous.endsWith('@') &&
  (next.length > previous.length || isConverted(previous, next));

/**
 * Chinese keyboards may type a full-width "＠". It becomes a plain "@", so that it opens the picker
 * too.
 */
export const withPlainAt = (typed: string): string => typed.replace(/＠$/, '@');

/** The text typed after the last "@". Null if there is no "@", or if that text contains a blank. */
export const getMentionQuery = (text: string): string | null =>
  TRAILING_QUERY.exec(text)?.[1] ?? null;

/**
 * Adds "@name" to the end of the text. With `replaceQuery`, the name replaces the text typed after
 * the last "@".
 */
export function insertMentionToken(text: string, alias: string, replaceQuery = false): string {
  const query = replaceQuery ? (getMentionQuery(text) ?? '') : '';
  const kept = text.slice(0, text.length - query.length);
  if (kept.endsWith('@')) return `${kept}${alias} `;
  return `${kept}${/\S$/.test(kept) ? ' ' : ''}@${alias} `;
}

export const cursorAtEnd = ({ length }: string): TextSelection => ({ start: length, end: length });

export function createMentionInsertion(
  text: string,
  alias: string,
  replaceQuery = false,
): { text: string; selection: TextSelection } {
  const inserted = insertMentionToken(text, alias, replaceQuery);
  return { text: inserted, selection: cursorAtEnd(inserted) };
}

/** Whether the text mentions this name. */
export const containsMentionToken = (text: string, alias: string): boolean =>
  findMentions(text, [alias]).length > 0;

/**
 * A mention moves with the "@" that it belongs to, and is gone when this "@" is deleted. The letters after the
 * "@" may change: an input method writes "ni" before "你", and a person corrects a name letter by letter.
 * `mentionsInText` decides whom the finished text mentions.
 *
 * Returns the mentions with their places after a change of the text. `cursor` is the place of the cursor after
 * the change. It tells which of two equal names was deleted.
 */
export function moveMentions(
  mentions: readonly RoomDraftMention[],
  before: string,
  after: string,
  cursor = after.length,
): RoomDraftMention[] {
  const change = changeBetween(before, after, cursor);
  return mentions.flatMap((mention) =>
    mention.start >= change.start && mention.start < change.end
      ? []
      : { ...mention, start: movePlace(mention.start, change) },
  );
}

/** The mentions in a part of the text, with their places in this part. */
export const mentionsWithin = (
  mentions: readonly RoomDraftMention[],
  from: number,
  length: number,
): RoomDraftMention[] =>
  mentions
    .map((mention) => ({ ...mention, start: mention.start - from }))
    .filter(({ start }) => start >= 0 && start < length);

const withName = (members: readonly RoomMember[], name: string): RoomMember[] =>
  members.filter(({ displayAlias }) => displayAlias === name);

/** A mention of this member, whose "@" stands at `start`. */
export const mentionOf = (member: RoomMember, start: number): RoomDraftMention => ({
  id: member.id,
  name: member.displayAlias,
  start,
  ...(member.principalType === 'agent'
    ? { agentIdentityId: member.agentIdentityId }
    : { ownerUserId: member.ownerUserId }),
});

const isSame = (a: string | undefined, b: string | undefined) => !!a && a === b;

/** The picked member. Somebody who was removed from the room and added again has another membership. */
const pickedMember = (mention: RoomDraftMention, members: readonly RoomMember[]) =>
  members.find(({ id }) => id === mention.id) ??
  members.find(({ principalType, agentIdentityId, ownerUserId }) =>
    principalType === 'agent'
      ? isSame(agentIdentityId, mention.agentIdentityId)
      : isSame(ownerUserId, mention.ownerUserId),
  );

/**
 * Whom the text mentions: at the place of each mention, the member whose name stands there. If the person has
 * changed the name, this is another member than the picked one. Among members with equal names, only the picked
 * one can be meant. Picked members also count with the name that they had then.
 */
export function mentionsInText(
  { text, mentions }: { text: string; mentions: readonly RoomDraftMention[] },
  members: readonly RoomMember[],
): RoomDraftMention[] {
  // The members are not loaded yet.
  if (members.length === 0) {
    return mentions.filter(({ name, start }) => text.startsWith(name, start + 1));
  }
  const names = [...members.map(({ displayAlias }) => displayAlias), ...mentions.map(nameOf)];
  return findMentions(text, names).flatMap(({ start, name }) => {
    const pickedHere = mentions
      .filter((mention) => mention.start === start)
      .map((mention) => ({ ...mention, id: pickedMember(mention, members)?.id }));
    const namesakes = withName(members, name);
    const picked =
      pickedHere.find((mention) => mention.name === name) ??
      namesakes.find(({ id }) => pickedHere.some((mention) => mention.id === id));
    // A draft without names is from an earlier version. It mentions only the members whose ids it has.
    const mayBeAnother = namesakes.length === 1 && pickedHere.some(nameOf);
    const another = mayBeAnother ? namesakes[0] : undefined;
    const member = members.find(({ id }) => id === (picked ?? another)?.id);
    return member ? { ...mentionOf(member, start), name } : [];
  });
}
const nameOf = ({ name }: Pick<RoomDraftMention, 'name'>): string => name;

/**
 * A name that is followed by a sign and a letter is part of an address or a command, such as "me@lisa.com" and
 * "@expo/cli". "@Lisa, please" is no address. Chinese signs are not in this list.
 */
const GOES_ON = /^[!-/:-@[-`{-~]+(\S|$)/;

/** The member whose full name was typed after the last "@". None if several members have this name. */
export function typedMention(
  text: string,
  members: readonly RoomMember[],
): RoomDraftMention | undefined {
  const start = text.lastIndexOf('@');
  const names = members.map(({ displayAlias }) => displayAlias);
  const [found] = findMentions(text.slice(start), names);
  const rest = found && text.slice(start + found.end);
  if (!rest || GOES_ON.test(rest)) return;
  const [member, another] = withName(members, found.name);
  return member && !another ? mentionOf(member, start) : undefined;
}
