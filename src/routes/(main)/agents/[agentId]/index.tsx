export { AgentDetailScreen as default } from '@/agents/detail/AgentDetailScreen';
