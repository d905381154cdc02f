import type { ExternalSession } from '../daemon/daemon';

/** What was said to Scribe in a terminal, and waits to be imported. */
export const demoExternalSessions = (cwd: string): ExternalSession[] => [
  {
    agentType: 'acp:scribe',
    agentSessionId: 'scribe_reading',
    cwd,
    title: '整理读书笔记',
    messages: [
      { role: 'user', payload: '把这个月的读书笔记按主题分一下。' },
      {
        role: 'agent',
        payload: '分成了三组：**城市**、**饮食**和**写作**。要为每组写一段摘要吗？',
      },
    ],
  },
  {
    agentType: 'acp:scribe',
    agentSessionId: 'scribe_packing',
    cwd,
    messages: [
      { role: 'user', payload: 'What should I pack for two days of walking?' },
      { role: 'agent', payload: 'Good shoes, a light raincoat and a bottle for water.' },
    ],
  },
];
