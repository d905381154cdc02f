export { DesktopEditAgentScreen as default } from '@/desktop/agents/editor/DesktopEditAgentScreen';
