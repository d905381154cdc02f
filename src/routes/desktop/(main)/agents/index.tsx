export { DesktopAgentsScreen as default } from '@/desktop/agents/list/DesktopAgentsScreen';
