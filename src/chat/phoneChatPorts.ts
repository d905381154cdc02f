import { askAiDataConsent } from '@/consent/askAiDataConsent';
import { describeFailure } from '@/i18n/describeFailure';
import { i18n } from '@/i18n/setup';
import { tellElsewhere } from '@/ui/status/tellElsewhere';
import { tellFailed } from '@/ui/status/tellFailed';
import { deviceDictationPorts } from '@/voice/dictation/deviceDictationPorts';
import { accountChatPorts } from './accountChatPorts';
import type { ChatPorts } from './chat';
import {
  alertDeletionFailed,
  alertDeletionOffline,
  confirmSessionDeletion,
} from './ending/deletionAlerts';
import { phoneUploadPorts } from './uploads/phoneUploadPorts';

const { t } = i18n;

export const phoneChatPorts: ChatPorts = {
  ...accountChatPorts,
  t,
  uploads: phoneUploadPorts,
  dictation: deviceDictationPorts,
  askConsent: () => askAiDataConsent('personal'),
  dialogs: {
    confirmDeletion: (session) => confirmSessionDeletion(t, session),
    deletionOffline: () => alertDeletionOffline(t),
    deletionFailed: (error) => alertDeletionFailed(t, error, describeFailure(error)),
    failed: tellFailed,
    tellElsewhere,
  },
};
