/*
 * Builds the settings page for the signed-in user. `ProfileScreen` holds the header and the scroll
 * view, and `Groups` holds what belongs to one account: an editor and a device list, which it
 * hands to the cards. The scroll view's ref stays outside `Groups`, so the account card reaches it
 * through `showEnd`.
 */
import { useFocusEffect, useRouter } from 'expo-router';
import { type ReactNode, useCallback, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { ScrollView } from 'react-native';
import type { AuthUser } from '@/model/account/authUser';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { surface } from '@/platform/surface';
import { useAuthStore } from '@/service/sign-in/authStore';
import { ConnectivityHeader } from '@/ui/frame/ConnectivityHeader';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Screen } from '@/ui/frame/Screen';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { pickAvatar } from '@/ui/picture/pickAvatar';
import { tell } from '@/ui/status/tell';
import { AiConsentRow } from './AiConsentRow';
import { ProfileAccountCard } from './account/ProfileAccountCard';
import { ProfileContactGroup } from './contact/ProfileContactGroup';
import { createDeviceList } from './devices/deviceList';
import { ProfileDevicesCard } from './devices/ProfileDevicesCard';
import { keepSettingsFresh } from './keepSettingsFresh';
import { MachinesRow, MachinesRowSkeleton } from './MachinesRow';
import { ProfileIdentityCard } from './profile/ProfileIdentityCard';
import { createProfileEditor } from './profile/profileEditor';
import { AppVersionRow } from './update/AppVersionRow';
import { useAppUpdateState } from './update/useAppUpdateState';
import { useSettingsUpgradeBadges } from './update/useSettingsUpgradeBadges';

/**
 * Without `version`, or with null, the ordinary version row is shown.
 */
interface Props {
  /** The button that leaves the settings, on a surface without tabs. */
  leading?: ReactNode;
  /** Replaces the row of the app's version, on a surface where the app is updated in another way. */
  version?: ReactNode;
}

/**
 * The content exists only while there is a user. Its key is the user's id, so another account gets
 * new state, while a newer record of the same user keeps the state, such as an unfolded row.
 */
export function ProfileScreen({ leading, version }: Props) {
  const { t } = useTranslation();
  const router = useRouter();
  const user = useAuthStore((state) => state.user);
  const scroller = useRef<ScrollView>(null);
  // The desktop has no scanner.
  const scan = surface === 'phone' && (
    <HeaderIconButton
      icon="scan-outline"
      label={t('scan_code')}
      onPress={() => router.navigate('/(main)/scan')}
      testID="open-scan"
    />
  );
  return (
    <Screen
      grouped
      // The only text field is in a dialog, so the keyboard never covers anything here.
      avoidsKeyboard={false}
      header={<ConnectivityHeader title={t('settings')} leading={leading} trailing={scan} />}
      scrollProps={{ ref: scroller }}
      testID="settings-screen"
    >
      {user && (
        <Groups
          key={user.id}
          user={user}
          version={version}
          showEnd={() => scroller.current?.scrollToEnd()}
        />
      )}
    </Screen>
  );
}

/**
 * `user` is never null here, because `ProfileScreen` checks it first.
 */
interface GroupsProps extends Pick<Props, 'version'> {
  user: AuthUser;
  showEnd(): void;
}

function Groups({ user, version, showEnd }: GroupsProps) {
  const { t } = useTranslation();
  const router = useRouter();
  // Depends on the id and not on the user object, so a changed name doesn't replace the editor
  // while it is in use.
  const editor = useMemo(() => createProfileEditor(user.id, { pickAvatar, tell }), [user.id]);
  const devices = useMemo(() => createDeviceList(user.id, tell), [user.id]);
  const update = useAppUpdateState();
  const badges = useSettingsUpgradeBadges(update.hasUpdateBadge);
  // True only while loading with an empty list, so a later reload keeps the rows on the screen.
  // While it is true, the skeleton also stands in for the device and version rows, which are in
  // the same branch.
  const awaitsMachines = useMachinesStore(({ loading, machines }) => loading && !machines.length);
  // The effect runs again whenever its callback changes. Without `useCallback` that would be at
  // each render, not just when the screen gets the focus or the account changes. The result of
  // `keepSettingsFresh` serves as the clean-up.
  useFocusEffect(useCallback(() => keepSettingsFresh([editor, devices]), [editor, devices]));

  return (
    <>
      <ProfileIdentityCard user={user} editor={editor} />
      <Section>
        {awaitsMachines ? (
          <MachinesRowSkeleton />
        ) : (
          <>
            <MachinesRow showDot={badges.machines} />
            <ProfileDevicesCard userId={user.id} list={devices} />
            {version ?? <AppVersionRow update={update} showDot={badges.ota} />}
          </>
        )}
      </Section>
      <Section>
        <Row
          icon="options-outline"
          title={t('settings_general')}
          onPress={() => router.navigate('/(main)/general-settings')}
          testID="settings-general"
        />
        <AiConsentRow userId={user.id} />
      </Section>
      <ProfileContactGroup />
      <ProfileAccountCard user={user} onUnfolded={showEnd} />
    </>
  );
}
