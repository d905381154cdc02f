export { AgentSettingsScreen as default } from '@/agents/editor/AgentSettingsScreen';
