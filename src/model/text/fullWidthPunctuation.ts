/** For a pattern's character class: the marks of Chinese text, which no blank sets off from a word. */
export const FULL_WIDTH_PUNCTUATION =
  '，。、；：！？（）［］｛｝＜＞【】〔〕〖〗《》〈〉「」『』“”‘’＂＇…—～．｜';
