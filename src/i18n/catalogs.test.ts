import { describe, expect, test } from 'vitest';
import { en } from './en';
import { i18n } from './setup';
import { zh } from './zh';
import { zhAgentSetup } from './zh/zhAgentSetup';
import { zhChatPreferences } from './zh/zhChatPreferences';
import { zhCorePart1 } from './zh/zhCorePart1';
import { zhCorePart2 } from './zh/zhCorePart2';
import { zhCorePart3 } from './zh/zhCorePart3';
import { zhCorePart4 } from './zh/zhCorePart4';
import { zhCorePart5 } from './zh/zhCorePart5';
import { zhDocsPart1 } from './zh/zhDocsPart1';
import { zhDocsPart2 } from './zh/zhDocsPart2';
import { zhSchedules } from './zh/zhSchedules';
import { zhSetup } from './zh/zhSetup';
import { zhTexts } from './zh/zhTexts';

const chinese: Record<string, string> = zhTexts;
const english: Record<string, string> = en;

describe('the Chinese catalog', () => {
  const tables: Record<string, string>[] = [
    zhAgentSetup,
    zhSetup,
    zhCorePart1,
    zhSchedules,
    zhCorePart2,
    zhCorePart3,
    zhCorePart4,
    zhCorePart5,
    zhChatPreferences,
    zhDocsPart1,
    zhDocsPart2,
  ];

  test('holds every key, and the later text of a key that stands in two tables', () => {
    expect(Object.keys(zh).length).toBeGreaterThanOrEqual(3032);

    const twice = Object.keys(zh).filter(
      (key) => tables.filter((table) => key in table).length > 1,
    );
    expect(twice).toHaveLength(22);
    for (const key of twice) {
      expect(chinese[key]).toBe(tables.findLast((table) => key in table)?.[key]);
    }
    expect(zh.edit_markdown).toBe('编辑 Markdown');
    expect(zh.markdown_editing).toBe('正在编辑 Markdown');
    expect(zh.manager_wechat_rpa_recent_tasks).toBe('最近任务摘要');
  });

  test('leaves only the texts empty that show nothing', () => {
    const empty = Object.keys(zh).filter((key) => chinese[key] === '');
    expect(empty.sort()).toEqual([
      'dl_android_sub',
      'dl_ios_sub',
      'dl_web_sub',
      'landing_community_xhs_desc',
      'login_subtitle',
      'services_wecom_desc',
      'services_wecom_title',
    ]);
  });
});

test('an English text has the placeholders of its Chinese twin', () => {
  const placeholders = (text = '') => [...new Set(text.match(/\{\{\w+\}\}/g))].sort().join();
  const differing = Object.keys(english).filter((key) => {
    const twin = chinese[key] ?? chinese[key.replace(/_(one|other)$/, '')];
    // A singular may spell its number out.
    const text = key in chinese ? english[key] : `${english[key]}{{count}}`;
    return twin === undefined || placeholders(text) !== placeholders(twin);
  });
  expect(differing).toEqual([]);
});

describe('Chinese typography', () => {
  const han = '[\\u3400-\\u9fff]';
  const fullWidth = '[，。：；？（）、“”「」…]';

  // Set phrases in which a number, a name or a placeholder is part of the word.
  const closeSet =
    /Agent使用微信|客户A|^\d+天$|\}\}(分钟前|小时前|天前|秒后重发|重新开始|的资料|等 )|(让|查看|确定)\{\{/g;
  const threeStops = ['launching', 'tool_detail_loading'];
  const straightQuotes = ['ai_setup_prompt', 'docs_custom_agent_first_event_tip'];

  test.each<[rule: string, broken: RegExp, exceptions: string[]]>([
    ['speaks to 你, without exclamation marks', /[您!！]/, []],
    [
      'uses full-width marks beside Chinese characters',
      new RegExp(`${han}[,.:;?()]|[,.:;?()]${han}`),
      threeStops,
    ],
    ['writes one ellipsis character', /……|\.\.\./, threeStops],
    ['quotes with “ ” or 「 」', /["'‘’《》]/, straightQuotes],
    [
      'puts no space beside a full-width mark, separators aside',
      new RegExp(`(?<![·→]) ${fullWidth}|${fullWidth} (?![·→])`),
      [],
    ],
    [
      'sets Latin words, numbers and placeholders off by a space',
      new RegExp(`${han}([A-Za-z0-9]|\\{\\{)|([A-Za-z0-9%]|\\}\\})${han}`),
      [],
    ],
  ])('%s', (_rule, broken, exceptions) => {
    const breaking = Object.keys(chinese).filter((key) => {
      // The product's name joins the characters around it.
      const text = (chinese[key] ?? '').replaceAll('Vantorel', '').replace(closeSet, '');
      return broken.test(text);
    });
    expect(breaking.sort()).toEqual(exceptions);
  });
});

describe('counts and values', () => {
  const inEnglish = i18n.getFixedT('en');
  const inChinese = i18n.getFixedT('zh');

  test('English tells one from many, Chinese has one wording', () => {
    const add = (t: typeof inEnglish, count: number) => t('agents_room_add_selected', { count });

    expect([add(inEnglish, 1), add(inEnglish, 3)]).toEqual(['Add 1 Agent', 'Add 3 Agents']);
    expect([add(inChinese, 1), add(inChinese, 3)]).toEqual(['添加 1 个智能体', '添加 3 个智能体']);
  });

  test('a value shows as it was typed', () => {
    const values = { sender: 'Li', message: '<b>"A" & {{sender}} $t(cancel)</b>' };
    expect(inChinese('spaces_latest_message_preview', values)).toBe(
      'Li：<b>"A" & {{sender}} $t(cancel)</b>',
    );
  });

  test('the compiler refuses what would look broken on screen', () => {
    // @ts-expect-error no catalog has this key
    expect(inChinese('no_such_key')).toBe('no_such_key');
    // @ts-expect-error the text needs its number of seconds
    expect(inChinese('resend_code')).toBe('{{seconds}}秒后重发');
  });

  test('an empty text stays empty', () => {
    // Only Chinese has this key, so `t` does not offer it to screens.
    const lookUp = inChinese as (key: string) => string;
    expect(lookUp('login_subtitle')).toBe('');
  });
});
