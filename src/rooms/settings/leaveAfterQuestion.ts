import type { OpenWork } from '@/chat/ending/conversationEnd';
import { changeAndEndWorkOfOwnAgents, readWorkOfOwnAgents } from '@/rooms/agents/workOfOwnAgents';
import { attempt, type RoomChangePorts } from './roomPagePorts';

/** Leaves or dissolves a room if the person agrees. `confirm` gets what their own agents do there, which ends too. */
export async function leaveAfterQuestion(
  roomId: string,
  ports: RoomChangePorts<'listMembers'>,
  confirm: (openWork: OpenWork) => Promise<boolean>,
  change: () => Promise<void>,
  onDone: () => void,
): Promise<void> {
  const { listMembers } = ports;
  if (!(await confirm(await readWorkOfOwnAgents(roomId, listMembers)))) return;
  await attempt(ports, () => changeAndEndWorkOfOwnAgents(roomId, listMembers, change), onDone);
}
