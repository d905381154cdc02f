import { readdirSync } from 'node:fs';
import { createRequire } from 'node:module';
import { basename } from 'node:path';
import { describe, expect, test } from 'vitest';
import { LANGUAGES, type Language } from '@/model/text/language';
import { i18n } from './catalogs';
import { en } from './en';
import { zh } from './zh';

const catalogs: Record<Language, Record<string, string>> = { zh, en };
const chinese = catalogs.zh;
const translations = LANGUAGES.filter((language) => language !== 'zh');

/** The keys in each file of a language, even if `index.ts` does not import the file. */
async function keysByTopic(language: string) {
  const topics = new Map<string, string[]>();
  for (const file of readdirSync(`${import.meta.dirname}/${language}`).sort()) {
    const topic = basename(file, '.ts');
    if (['index', 'app', 'web'].includes(topic)) continue;
    topics.set(topic, Object.keys((await import(`./${language}/${topic}.ts`))[topic]));
  }
  return topics;
}

describe('topics', () => {
  test.each(LANGUAGES)(
    'each key of %s is in exactly one file, and in the catalog',
    async (name) => {
      const filed = [...(await keysByTopic(name)).values()].flat();
      expect(filed.sort()).toEqual(Object.keys(catalogs[name]).sort());
    },
  );

  test.each(translations)('a text of %s is in the same file as its Chinese one', async (name) => {
    const [topics, chineseTopics] = [await keysByTopic(name), await keysByTopic('zh')];
    expect([...topics.keys()]).toEqual([...chineseTopics.keys()]);

    const astray = [...topics].flatMap(([topic, keys]) => {
      const twins = new Set(chineseTopics.get(topic));
      return keys.filter((key) => !twins.has(key) && !twins.has(key.replace(/_(one|other)$/, '')));
    });
    expect(astray).toEqual([]);
  });
});

test('no Chinese texts are empty except for these', () => {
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

test.each(translations)('a text of %s has the same placeholders as the Chinese one', (name) => {
  const placeholders = (text = '') => [...new Set(text.match(/\{\{\w+\}\}/g))].sort().join();
  const texts = catalogs[name];
  const differing = Object.keys(texts).filter((key) => {
    const twin = chinese[key] ?? chinese[key.replace(/_(one|other)$/, '')];
    // The text for the singular may have "one" instead of the placeholder.
    const text = key in chinese ? texts[key] : `${texts[key]}{{count}}`;
    return twin === undefined || placeholders(text) !== placeholders(twin);
  });
  expect(differing).toEqual([]);
});

test('iOS also shows its own texts, such as "Paste", in every language of the app', () => {
  const appConfig = createRequire(import.meta.url)('../../app.config.js');
  const { infoPlist } = appConfig({ config: { ios: {}, plugins: [] } }).ios;
  const names: string[] = infoPlist.CFBundleLocalizations;
  expect(names.map((name) => name.split('-')[0])).toEqual([...LANGUAGES]);
});

describe('Chinese typography', () => {
  const han = '[\\u3400-\\u9fff]';
  const fullWidth = '[，。：；？（）、“”「」…]';

  // Exceptions without a space, because a number, a name or a placeholder is part of a Chinese word.
  const withoutSpace =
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
      'puts no space beside a full-width mark, except around separators',
      new RegExp(`(?<![·→]) ${fullWidth}|${fullWidth} (?![·→])`),
      [],
    ],
    [
      'puts a space between Chinese and Latin words, numbers or placeholders',
      new RegExp(`${han}([A-Za-z0-9]|\\{\\{)|([A-Za-z0-9%]|\\}\\})${han}`),
      [],
    ],
  ])('%s', (_rule, broken, exceptions) => {
    const breaking = Object.keys(chinese).filter((key) => {
      // There are no spaces around the product's name.
      const text = (chinese[key] ?? '').replaceAll('Vantorel', '').replace(withoutSpace, '');
      return broken.test(text);
    });
    expect(breaking.sort()).toEqual(exceptions);
  });
});

describe('counts and values', () => {
  const inEnglish = i18n.getFixedT('en');
  const inChinese = i18n.getFixedT('zh');

  test('English has a singular and a plural, Chinese has one form', () => {
    const add = (t: typeof inEnglish, count: number) => t('agents_room_add_selected', { count });

    expect([add(inEnglish, 1), add(inEnglish, 3)]).toEqual(['Add 1 Agent', 'Add 3 Agents']);
    expect([add(inChinese, 1), add(inChinese, 3)]).toEqual(['添加 1 个智能体', '添加 3 个智能体']);
  });

  test.each([
    [1, 0, '1 person · 0 Agents'],
    [3, 1, '3 people · 1 Agent'],
  ])(
    'in a text with two numbers, each noun has its own singular and plural: %i, %i',
    (humans, agents, text) => {
      expect(inEnglish('spaces_member_counts', { humans, agents })).toBe(text);
    },
  );

  test('the text for a limit of 1 is in the singular', () => {
    expect(inEnglish('spaces_agent_member_limit_body', { limit: 1 })).toMatch(/up to 1 Agent\.$/);
  });

  test('a value is inserted exactly as it was typed', () => {
    const values = { sender: 'Li', message: '<b>"A" & {{sender}} $t(cancel)</b>' };
    expect(inChinese('spaces_latest_message_preview', values)).toBe(
      'Li：<b>"A" & {{sender}} $t(cancel)</b>',
    );
  });

  test('the compiler refuses unknown keys and missing values', () => {
    // @ts-expect-error the key does not exist
    expect(inChinese('no_such_key')).toBe('no_such_key');
    // @ts-expect-error the value for `seconds` is missing
    expect(inChinese('resend_code')).toBe('{{seconds}}秒后重发');
  });

  test('an empty text stays empty', () => {
    // Only Chinese has this key, so `t` does not offer it to screens.
    const lookUp = inChinese as (key: string) => string;
    expect(lookUp('login_subtitle')).toBe('');
  });
});
