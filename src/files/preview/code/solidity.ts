import type { LanguageFn } from 'highlight.js';

const KEYWORDS = `pragma solidity import using contract interface library abstract is function modifier
  constructor fallback receive event emit error mapping struct enum public private internal external
  payable view pure constant immutable virtual override indexed returns return storage memory
  calldata if else for while do break continue try catch revert new delete unchecked assembly`;

const sizedTypes = Array.from({ length: 32 }, (_, index) => index + 1).flatMap((bytes) => [
  `bytes${bytes}`,
  `int${bytes * 8}`,
  `uint${bytes * 8}`,
]);

export const solidity: LanguageFn = (hljs) => ({
  name: 'Solidity',
  aliases: ['sol'],
  keywords: {
    keyword: KEYWORDS.split(/\s+/),
    literal: 'true false wei gwei ether seconds minutes hours days weeks',
    built_in: ['address', 'bool', 'string', 'bytes', 'int', 'uint', ...sizedTypes],
  },
  contains: [
    hljs.C_LINE_COMMENT_MODE,
    hljs.C_BLOCK_COMMENT_MODE,
    hljs.QUOTE_STRING_MODE,
    hljs.APOS_STRING_MODE,
    hljs.C_NUMBER_MODE,
  ],
});
