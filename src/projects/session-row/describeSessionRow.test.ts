/*
 * Checks what a session row says about ownership, write access and offered actions for different
 * viewers. Each case overrides a few fields of a sample session, describes it and compares the
 * result.
 */
import type { TFunction } from 'i18next';
import { expect, test } from 'vitest';
import { aSession } from '@/projects/testing/accountFixtures';
import { describeSessionRow } from './describeSessionRow';

/**
 * Returns the key itself, so the expected labels are translation keys and don't depend on a
 * language.
 */
const t = ((key: string) => key) as TFunction;

// The columns are the case's name, the session's fields, the viewer, the expected part of the row
// and the labels of its offers.
test.each([
  [
    'the person’s own session with unread messages',
    { title: 'Notes', sharedMachineSession: true },
    { accountId: 'me', unreadCount: 2 },
    { title: 'Notes', isOwn: true, isReadOnly: false },
    ['pin_session', 'mark_read', 'rename_session'],
  ],
  [
    'another account’s session on a shared machine',
    { userId: 'ben', sharedMachineSession: true },
    { accountId: 'me', unreadCount: 0 },
    { title: 'new_conversation', isOwn: false, isReadOnly: true },
    ['pin_session', 'mark_unread'],
  ],
  [
    'another account’s session in which the person may write',
    { userId: 'ben', sharedMachineSession: true, canManage: true },
    { accountId: 'me', unreadCount: 0 },
    { isOwn: false, isReadOnly: false },
    ['pin_session', 'mark_unread'],
  ],
  [
    'another account’s session on any other machine',
    { userId: 'ben' },
    { accountId: 'me', unreadCount: 0 },
    { isOwn: false, isReadOnly: false },
    ['pin_session', 'mark_unread'],
  ],
  [
    'a worker that waits for an answer, which can’t be marked as read',
    { id: 'sess_worker_1', activity: { runId: 'run', runPhase: 'waiting_approval' } as const },
    { accountId: 'me', unreadCount: 1 },
    { isOwn: true },
    ['pin_session', 'rename_session'],
  ],
  [
    'a session without a user while nobody is signed in',
    { userId: '' },
    { accountId: '', unreadCount: 0 },
    { isOwn: false },
    ['pin_session', 'mark_unread'],
  ],
])('a row describes %s', (_, fields, viewer, row, labels) => {
  // The empty title comes first so that a case can replace it. Without a title of its own, a
  // session is shown as "new_conversation".
  const described = describeSessionRow(aSession('s', { title: '', ...fields }), viewer, t);
  expect(described).toMatchObject(row);
  // Unlike the partial match above, this compares the whole list, so an extra offer or another
  // order fails.
  expect(described.offers.map(({ label }) => label)).toEqual(labels);
});
