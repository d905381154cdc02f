import { agents } from './agents';
import { channels } from './channels';
import { chat } from './chat';
import { common } from './common';
import { composer } from './composer';
import { desktop } from './desktop';
import { files } from './files';
import { guide } from './guide';
import { guideAdvanced } from './guideAdvanced';
import { machineAgents } from './machineAgents';
import { machineSetup } from './machineSetup';
import { machineSharing } from './machineSharing';
import { machines } from './machines';
import { organizations } from './organizations';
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
import { wechat } from './wechat';

/** All that the app says in Chinese. */
export const zh = {
  ...agents,
  ...channels,
  ...chat,
  ...common,
  ...composer,
  ...desktop,
  ...files,
  ...guide,
  ...guideAdvanced,
  ...machineAgents,
  ...machines,
  ...machineSetup,
  ...machineSharing,
  ...organizations,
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
  ...wechat,
};
