import type { SubmitQuestions } from '@/agents/form/submittedDraft';
import { askAiDataConsent } from '@/consent/askAiDataConsent';
import { i18n } from '@/i18n/setup';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { alert } from '@/platform/dialogs';
import { pickAvatar } from '@/ui/picture/pickAvatar';
import { tell } from '@/ui/status/tell';
import type { AvatarQuestions } from './avatarChange';

const UNSUPPORTED_MODE = {
  'native-full': [
    'agents_permission_update_required_title',
    'agents_permission_update_required_message',
  ],
  restricted: [
    'agents_run_access_restricted',
    'agents_run_access_restricted_unavailable_description',
  ],
} as const;

/** The phone's dialogs for creating and editing an agent. */
export const editorQuestions: SubmitQuestions & AvatarQuestions = {
  askConsent: () => askAiDataConsent('personal'),
  tellUnsupported(reason) {
    if (reason !== 'native-full' && reason !== 'restricted') return tell(reason);
    const [title, message] = UNSUPPORTED_MODE[reason];
    alert(i18n.t(title), i18n.t(message));
  },
  pickAvatar,
  tellAvatarFailed: (error) => tell(failureKey(error, 'agents_avatar_save_failed')),
};
