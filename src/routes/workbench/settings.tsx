export { SettingsExample as default } from '@/workbench/controls/SettingsExample';
