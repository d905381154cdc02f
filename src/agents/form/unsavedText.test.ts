import { beforeAll, expect, test } from 'vitest';
import { anAgent } from '@/agents/testing/agentFixtures';
import type { Agent } from '@/model/agent/agent';
import { getItem, setItem } from '@/platform/keyValue';
import { agentDraftOf, hydrateAgentDraftStorage } from '@/storage/documents/agentDrafts';
import { createAgentForm } from './agentForm';
import { PHONE_FORM } from './formRules';
import { keepUnsavedText } from './unsavedText';

const KEY = 'vantorel:agentDrafts:v1';
const UNEDITED = { displayName: 'Old', description: 'Old', systemPrompt: 'Old' };
const WORDS = { ...UNEDITED, description: 'Mine' };
/** One draft in each of the forms that versions of the app have stored. */
const STORED: Record<string, object> = {
  'only the texts': WORDS,
  'texts with their originals': { words: WORDS, unedited: UNEDITED },
};

beforeAll(async () => {
  await setItem(KEY, JSON.stringify({ u: STORED }));
  await hydrateAgentDraftStorage();
});

function openForm(agent?: Agent, isSignedIn = () => true) {
  const form = createAgentForm(PHONE_FORM);
  if (agent) form.showStored(agent);
  const leave = keepUnsavedText(form, agentDraftOf('u', agent?.id), isSignedIn);
  return {
    ...form,
    leave,
    write: (fields: Partial<Agent>) => form.choose({ type: 'fields', fields }),
    name: () => form.getState().values.displayName,
  };
}

test('unsaved text is kept if the person is signed out, but deleted when they leave the form', () => {
  let isSignedIn = true;
  const expired = openForm(undefined, () => isSignedIn);
  expired.write({ displayName: 'Scribe' });
  isSignedIn = false;
  expired.write({ displayName: '' });
  expired.leave();
  expect(agentDraftOf('somebody else').get()).toBeUndefined();

  const form = openForm();
  expect(form.name()).toBe('Scribe');
  form.write({ displayName: '' });
  expect(agentDraftOf('u').get()).toBeUndefined();
  form.write({ displayName: 'Scribe 2' });
  form.leave();
  expect(openForm().name()).toBe('');
});

test.each(Object.keys(STORED))(
  'a draft stored as %s is restored, and then stored so that every version can read it',
  async (id) => {
    const form = openForm(anAgent(id, UNEDITED));
    expect(form.getState().values).toMatchObject(WORDS);
    await expect
      .poll(async () => JSON.parse((await getItem(KEY)) ?? '').u[id])
      .toEqual({ ...WORDS, words: WORDS, unedited: UNEDITED });
  },
);

test("after a restart the person's edits are restored, and the other fields show changes from another device", () => {
  const mine = { description: 'Mine' };
  openForm(anAgent('a', { displayName: 'Old', systemPrompt: 'Old' })).write(mine);
  // The form first shows this device's old copy, and then the service's newer version.
  const theirs = { displayName: 'Theirs', description: 'Theirs' };
  const restarted = openForm(anAgent('a', { displayName: 'Old', systemPrompt: 'Theirs' }));
  restarted.showStored(anAgent('a', { ...theirs, systemPrompt: 'Theirs' }));
  expect(restarted.getState().values).toMatchObject({
    displayName: 'Theirs',
    systemPrompt: 'Theirs',
    description: 'Mine',
  });
});
