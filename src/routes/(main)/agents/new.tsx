export { NewAgentScreen as default } from '@/agents/editor/NewAgentScreen';
