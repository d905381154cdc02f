import { expect, test } from 'vitest';
import { HOME } from '../../local-service/server';
import { CONSENTED } from '../support/conversation';
import { phones, platforms } from './phones';

const openPhone = phones();

test.each(platforms)(
  '%s: a chat that a link opens during the creation of an agent stays open; behind it is the new agent',
  async (platform) => {
    const phone = await openPhone(platform, {
      signedIn: true,
      language: 'en',
      stored: CONSENTED,
      url: '/agents',
      arrange: (control) =>
        control.addSession({ ...HOME, id: 'talk', workDir: '.' }, [
          { role: 'user', payload: 'Hi' },
        ]),
    });
    const { control } = phone;
    await phone.press('agents-empty-action');
    await phone.type('agent-display-name-input', 'Neo');
    await phone.type('agent-description-input', 'Helps');
    control.next('POST /agents', { type: 'wait', ms: 3000 });
    await phone.press('agent-create-header');
    await phone.until(() => control.requests('POST /agents').length, 'the request');
    phone.openUrl('/chat/talk');
    const chat = '(main)/chat/[sessionId]/index';
    await phone.until(() => phone.route() === chat, 'the chat');
    await phone.until(() => control.agents(HOME.userId).length, 'the agent');
    await new Promise((resolve) => setTimeout(resolve, 1000));
    expect(phone.route()).toBe(chat);
    phone.goBack();
    await phone.until(() => phone.route() === '(main)/agents/[agentId]/index', 'the new agent');
  },
);
