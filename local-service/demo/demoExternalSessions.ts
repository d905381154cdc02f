import type { ExternalSession } from '../daemon/daemon';
import type { Say } from './say';

/** Sessions that the agent Scribe has had in a terminal. A person can import them into the app. */
export const demoExternalSessions = (cwd: string, say: Say): ExternalSession[] => [
  {
    agentType: 'acp:scribe',
    agentSessionId: 'scribe_reading',
    cwd,
    title: say('整理读书笔记', 'Sort my reading notes'),
    messages: [
      {
        role: 'user',
        payload: say(
          '把这个月的读书笔记按主题分一下。',
          'Sort the reading notes of this month by topic.',
        ),
      },
      {
        role: 'agent',
        payload: say(
          '分成了三组：**城市**、**饮食**和**写作**。要为每组写一段摘要吗？',
          'There are three groups: **cities**, **food** and **writing**. Shall I sum up each?',
        ),
      },
    ],
  },
  {
    agentType: 'acp:scribe',
    agentSessionId: 'scribe_packing',
    cwd,
    messages: [
      {
        role: 'user',
        payload: say('出门走两天，要带些什么？', 'What should I pack for two days of walking?'),
      },
      {
        role: 'agent',
        payload: say(
          '一双好走的鞋、一件轻便的雨衣，再带个水壶。',
          'Good shoes, a light raincoat and a bottle for water.',
        ),
      },
    ],
  },
];
