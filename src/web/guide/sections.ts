import { DOC_SECTIONS, type DocKey } from '@/web/guide/docsTables';

export const DOC_ITEMS = DOC_SECTIONS.flatMap((group): (typeof group.items)[number][] => [
  ...group.items,
]);

/** Other names of sections, used by other pages and older links. */
const formerNames = new Map<string, DocKey>([
  ['manual-install', 'cli-install'],
  ['ai-setup', 'codex'],
]);

export const sectionOfFragment = (fragment: string): DocKey | undefined =>
  formerNames.get(fragment) ?? DOC_ITEMS.find(({ key }) => key === fragment)?.key;

/** The last section that begins above the reading line. */
export function sectionAt(line: number, topOf: (key: DocKey) => number): DocKey {
  return DOC_ITEMS.findLast(({ key }) => topOf(key) <= line)?.key ?? 'desktop-install';
}
