export { createAgentAdding } from '@/rooms/agents/add/agentAdding';
export { bindRoomAgent } from '@/rooms/agents/add/bindRoomAgent';
export { createAgentChoice } from '@/rooms/agents/choose/agentChoice';
export { createMyAgents } from '@/rooms/agents/mine/myAgents';
export { createModePicker } from '@/rooms/agents/mode/modePicker';
export { createParticipation } from '@/rooms/agents/participation/participation';
export { restartRoomAgentSession } from '@/rooms/agents/participation/restartRoomAgentSession';
export { accountRoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
