import { agents } from './agents';
import { chat } from './chat';
import { common } from './common';
import { composer } from './composer';
import { files } from './files';
import { machineAgents } from './machineAgents';
import { machineSetup } from './machineSetup';
import { machineSharing } from './machineSharing';
import { machines } from './machines';
import { projects } from './projects';
import { roomAgents } from './roomAgents';
import { roomChat } from './roomChat';
import { roomGuest } from './roomGuest';
import { roomSettings } from './roomSettings';
import { rooms } from './rooms';
import { scan } from './scan';
import { schedules } from './schedules';
import { settings } from './settings';
import { shell } from './shell';
import { signIn } from './signIn';
import { site } from './site';
import { voice } from './voice';

/** All English texts of pages in a browser, except for the guide. */
export const web = {
  ...agents,
  ...chat,
  ...common,
  ...composer,
  ...files,
  ...machineAgents,
  ...machines,
  ...machineSetup,
  ...machineSharing,
  ...projects,
  ...roomAgents,
  ...roomChat,
  ...roomGuest,
  ...rooms,
  ...roomSettings,
  ...scan,
  ...schedules,
  ...settings,
  ...shell,
  ...signIn,
  ...site,
  ...voice,
};
