export { AgentsScreen as default } from '@/agents/list/AgentsScreen';
