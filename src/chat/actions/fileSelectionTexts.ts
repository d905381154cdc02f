import { type Language, languageOf } from '@/model/text/language';

export const FILE_SELECTION_AI_ACTIONS = [
  {
    id: 'improve',
    labelKey: 'file_ai_improve',
    taskZh: '润色这段文字，让表达更清晰、自然、专业',
    taskEn: 'Improve this text so it is clearer, more natural, and more polished',
  },
  {
    id: 'formal',
    labelKey: 'file_ai_formal',
    taskZh: '把这段文字改得更正式、更适合文档表达',
    taskEn: 'Rewrite this text in a more formal tone suitable for documentation',
  },
  {
    id: 'shorter',
    labelKey: 'file_ai_shorter',
    taskZh: '缩短这段文字，保留核心含义',
    taskEn: 'Make this text shorter while preserving the core meaning',
  },
  {
    id: 'longer',
    labelKey: 'file_ai_longer',
    taskZh: '扩写这段文字，补充必要说明，但不要改变原意',
    taskEn: 'Expand this text with useful detail without changing the original meaning',
  },
  {
    id: 'translate_zh',
    labelKey: 'file_ai_translate_zh',
    taskZh: '把这段文字翻译成中文',
    taskEn: 'Translate this text into Chinese',
  },
  {
    id: 'translate_en',
    labelKey: 'file_ai_translate_en',
    taskZh: '把这段文字翻译成英文',
    taskEn: 'Translate this text into English',
  },
  {
    id: 'summarize',
    labelKey: 'file_ai_summarize',
    taskZh: '总结这段文字，让它更精炼',
    taskEn: 'Summarize this text so it is more concise',
  },
] as const;

export type FileSelectionAiAction = (typeof FILE_SELECTION_AI_ACTIONS)[number];

interface FileSelection {
  /** The file's path on the machine. */
  filePath: string;
  filename: string;
  selectedText: string;
}

export interface FileSelectionAiRequest extends FileSelection {
  actionId: string;
}

export interface FileSelectionQuoteRequest extends FileSelection {
  /** Counted from 1. */
  line?: number;
  endLine?: number;
}

const TEXTS: Record<Language, { task: 'taskZh' | 'taskEn'; quoted: string; note: string }> = {
  zh: { task: 'taskZh', quoted: '引用文件：', note: '用户补充：' },
  en: { task: 'taskEn', quoted: 'Quoted file: ', note: 'User note:' },
};

const textsIn = (language: string) => TEXTS[languageOf(language) ?? 'en'];

export const getFileSelectionAiAction = (id: string): FileSelectionAiAction =>
  FILE_SELECTION_AI_ACTIONS.find((action) => action.id === id) ?? FILE_SELECTION_AI_ACTIONS[0];

/** The prompt to edit a passage of a file. Only the task is translated, the rest is Chinese. */
export function buildFileSelectionAiPrompt(
  { actionId, filePath, selectedText }: Omit<FileSelectionAiRequest, 'filename'>,
  language = 'zh',
): string {
  const task = getFileSelectionAiAction(actionId)[textsIn(language).task];
  const fence = selectedText.includes('```') ? '````' : '```';
  return [
    `请编辑文件：${filePath}`,
    '',
    `任务：${task}。`,
    '',
    '要求：',
    '1. 直接修改文件本身，不要只在对话里回复修改后的文字。',
    '2. 只修改选中文本所在的段落或片段，不要改动无关内容。',
    '3. 保留 Markdown 结构、链接、代码块、列表和周围的格式。',
    '4. 如果选中文本在文件中出现多次，只修改与上下文最匹配的一处；不确定时先说明。',
    '5. 修改完成后，简要说明改了什么。',
    '',
    '选中文本：',
    `${fence}text`,
    selectedText.trim(),
    fence,
  ].join('\n');
}

export function buildFileSelectionQuoteDraft(
  { filePath, line, endLine = 0, selectedText }: Omit<FileSelectionQuoteRequest, 'filename'>,
  language = 'zh',
): string {
  const lines = line ? `:${line}${endLine > line ? `-${endLine}` : ''}` : '';
  const location = filePath + lines;
  const code = location.includes('`') ? `\`\` ${location} \`\`` : `\`${location}\``;
  const { quoted: label, note } = textsIn(language);
  const quoted = selectedText
    .trim()
    .split(/\r?\n/)
    .map((text) => `> ${text}`);
  return [label + code, '', ...quoted, '', note, ''].join('\n');
}

/** Ends the text with a line break. A blank text becomes empty. */
export const withLineEnded = (text: string): string =>
  text.trim() ? text + (text.endsWith('\n') ? '' : '\n') : '';

export const appendFileSelectionQuoteDraft = (text: string, draft: string): string =>
  text.trim() ? `${withLineEnded(text)}\n${draft}` : draft;
