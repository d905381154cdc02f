/**
 * Chinese punctuation, which follows a word without a space. For the character class of a regular
 * expression.
 */
export const FULL_WIDTH_PUNCTUATION =
  '，。、；：！？（）［］｛｝＜＞【】〔〕〖〗《》〈〉「」『』“”‘’＂＇…—～．｜';
