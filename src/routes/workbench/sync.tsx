export { SyncWorkbench as default } from '@/workbench/SyncWorkbench';
