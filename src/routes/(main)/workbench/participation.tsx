export { ParticipationWorkbench as default } from '@/workbench/ParticipationWorkbench';
