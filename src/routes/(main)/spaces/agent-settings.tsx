export { RoomAgentSettingsScreen as default } from '@/rooms/agents/choose/RoomAgentSettingsScreen';
