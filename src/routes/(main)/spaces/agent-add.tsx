export { AddRoomAgentScreen as default } from '@/rooms/agents/add/AddRoomAgentScreen';
