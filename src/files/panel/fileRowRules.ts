export const sanitizeTestIdPart = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || 'file';

export const shouldShowFileRowActions = (row: {
  web: boolean;
  hovered: boolean;
  focusWithin: boolean;
}): boolean => !row.web || row.hovered || row.focusWithin;
