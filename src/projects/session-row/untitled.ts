/**
 * What names a conversation without a title: the lists offer a new one, a chat's header says that
 * it has none. The quick switcher reads the same in every language, so its words stand here. Only a
 * manager's worker is headed by its id.
 */
export const UNTITLED = {
  list: 'new_conversation',
  header: 'untitled_conversation',
  quickSwitcher: 'Untitled conversation',
} as const;
