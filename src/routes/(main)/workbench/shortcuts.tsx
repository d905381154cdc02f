export { ShortcutsWorkbench as default } from '@/workbench/ShortcutsWorkbench';
