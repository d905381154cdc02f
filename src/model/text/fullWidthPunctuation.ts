/**
 * Chinese punctuation, for use inside `[…]` in a regular expression. No space separates these characters from
 * a link or path beside them, so a search for links and paths has to stop at them.
 */
export const FULL_WIDTH_PUNCTUATION =
  '，。、；：！？（）［］｛｝＜＞【】〔〕〖〗《》〈〉「」『』“”‘’＂＇…—～．｜';
