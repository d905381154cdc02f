export { DesktopNewAgentScreen as default } from '@/desktop/agents/editor/DesktopNewAgentScreen';
