const NAMED = new Map(
  Object.entries({
    amp: '&',
    lt: '<',
    gt: '>',
    quot: '"',
    apos: "'",
    nbsp: '\u00a0',
    ensp: '\u2002',
    emsp: '\u2003',
    copy: '©',
    reg: '®',
    trade: '™',
    times: '×',
    middot: '·',
    hellip: '…',
    ndash: '–',
    mdash: '—',
    larr: '←',
    rarr: '→',
  }),
);

/** Decodes in one pass, so that "&amp;lt;" becomes "&lt;". Unknown entities stay as they are. */
export const decodeHtmlEntity = (html: string): string =>
  html.replace(/&(?:([a-z]+)|#(\d{1,7}|x[\da-f]{1,6}));/gi, (entity, name, digits) => {
    if (name) return NAMED.get(name) ?? entity;
    const code = Number(`0${digits}`);
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : entity;
  });
