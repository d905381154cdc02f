export { DatabaseWorkbench as default } from '@/workbench/DatabaseWorkbench';
