import { describe, expect, it } from 'vitest';
import { chatFontCss } from '@/chat-page/font/chatFont';
import { CHAT_FONT_SIZE_KEY, createChatFontPreference } from '@/chat-page/font/chatFontPreference';

describe('chatFontCss', () => {
  it.each([
    [1.2, 'font-size:20.4px;line-height:30px'],
    [0, 'font-size:17px;line-height:25px'],
    [Number.NaN, 'font-size:17px;line-height:25px'],
  ])('scales medium text by %s', (scale, sizes) => {
    expect(chatFontCss('medium', scale).split('\n')[0]).toContain(sizes);
  });

  it('puts the prefix in front of every selector', () => {
    const css = chatFontCss('large', 1, '#chat ', true);
    const selectors = css.split(/\{[^}]*\}\n?|,/).filter(Boolean);
    expect(selectors.filter((selector) => !selector.startsWith('#chat '))).toEqual([]);
    expect(css).toContain('font-size:16px;line-height:24px');
  });
});

describe('the font size preference', () => {
  function preferenceOver(stored: string | null, refused: string[] = []) {
    const written: string[] = [];
    const preference = createChatFontPreference({
      getItem: async (key) => (key === CHAT_FONT_SIZE_KEY ? stored : null),
      setItem: async (_key, value) => {
        if (refused.includes(value)) throw new Error('disk full');
        written.push(value);
      },
    });
    return { preference, written };
  }

  it.each([
    ['large', 'large'],
    ['LARGE', 'medium'],
    [null, 'medium'],
  ])('reads %s as %s', async (stored, size) => {
    const { preference } = preferenceOver(stored);
    await preference.load();
    expect(preference.getSnapshot().size).toBe(size);
  });

  it('keeps a choice that is made while the stored size is being read', async () => {
    const { preference } = preferenceOver('large');
    await Promise.all([preference.load(), preference.setSize('small')]);
    expect(preference.getSnapshot().size).toBe('small');
  });

  it('reports a failed write only for the latest choice', async () => {
    const { preference, written } = preferenceOver(null, ['small']);
    await Promise.all([preference.setSize('small'), preference.setSize('large')]);
    expect(preference.getSnapshot()).toEqual({ size: 'large', saveFailed: false });
    await preference.setSize('small');
    expect(preference.getSnapshot()).toEqual({ size: 'small', saveFailed: true });
    expect(written).toEqual(['large']);
  });
});
