import { expect, test } from 'vitest';
import type { RoomMember } from '@/model/room/room';
import { agentProfile } from './agentProfile';

const ben = { id: 'm1', principalType: 'human', ownerUserId: 'ben' } as RoomMember;
const following = { agentParticipation: { activationMode: 'auto_follow' } };

test.each([
  [{ description: ' \n' }, { description: '', workMode: null, owner: undefined }],
  [
    { ...following, parentHumanMembershipId: 'm1' },
    { workMode: 'auto', owner: ben },
  ],
  [
    { ...following, ownBinding: { activationMode: 'paused' }, ownerUserId: 'ben' },
    { workMode: 'paused', owner: ben },
  ],
])('an agent with %j is presented as %j', (fields, profile) => {
  const agent = { id: 'm2', principalType: 'agent', ownerUserId: 'gone', ...fields } as RoomMember;
  expect(agentProfile(agent, [agent, ben])).toMatchObject(profile);
});
