const { mergeContents } = require('expo/config-plugins').CodeGenerator;

/**
 * Inserts code into a file of a native project, before the line that the anchor matches, or `offset`
 * lines later. The tag marks the code, so that the next build replaces it.
 */
module.exports = function insertCode({ modResults }, tag, newSrc, anchor, offset = 0) {
  const src = modResults.contents;
  modResults.contents = mergeContents({ tag, src, newSrc, anchor, offset, comment: '//' }).contents;
};
