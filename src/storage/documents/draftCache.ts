import { deepEqual } from '@/model/value/deepEqual';
import { isRecord } from '@/model/value/isRecord';
import {
  accountDocument,
  type UnsentKey,
  withEntry,
  withoutEntry,
} from '@/storage/documents/accountDocument';

/** The drafts of all accounts, for sessions or for rooms, in one document. */
export function draftCache<Draft extends { text: string; attachments: readonly unknown[] }>(
  key: UnsentKey,
  parseFields: (fields: Record<string, unknown>) => Draft,
  isEmpty = ({ text, attachments }: Draft): boolean => !text && attachments.length === 0,
) {
  const parseDraft = (value: unknown) => (isRecord(value) ? parseFields(value) : null);
  const drafts = accountDocument(key, parseDraft);

  const remove = (accountId: string, ...ids: string[]): void =>
    drafts.update((document) =>
      ids.reduce((rest, id) => withoutEntry(rest, accountId, id), document),
    );

  return {
    hydrate: drafts.hydrate,
    subscribe: drafts.subscribe,
    clear: drafts.clear,
    hasAccount: drafts.hasAccount,
    clearAccount: drafts.clearAccount,
    flush: drafts.flush,
    remove,

    /** A copy, which the caller may change. */
    get: (accountId: string, id: string): Draft | null => parseDraft(drafts.get()[accountId]?.[id]),

    /** Pairs of session or room id and draft. */
    all: (accountId: string) => Object.entries(drafts.get()[accountId] ?? {}),

    /** Saves the draft, or removes the stored one if the new one is empty. */
    save(accountId: string, id: string, draft: object): void {
      const next = parseDraft(draft);
      if (!accountId || !id || !next) return;
      if (isEmpty(next)) {
        // A composer that was opened before the stored draft could be read is empty too, and must not remove it.
        if (drafts.get()[accountId]?.[id]) remove(accountId, id);
        return;
      }
      drafts.update((document) =>
        deepEqual(document[accountId]?.[id], next)
          ? document
          : withEntry(document, accountId, id, next),
      );
    },
  };
}
