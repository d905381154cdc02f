/**
 * Chinese punctuation, for use inside `[…]` in a regular expression. There is no space between a word and
 * these characters.
 */
export const FULL_WIDTH_PUNCTUATION =
  '，。、；：！？（）［］｛｝＜＞【】〔〕〖〗《》〈〉「」『』“”‘’＂＇…—～．｜';
