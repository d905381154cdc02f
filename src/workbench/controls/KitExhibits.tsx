/*
 * Shows the basic controls: texts, icons, lists, fields, buttons and load states. Where a control
 * needs a value to react to a press, the exhibit around it holds that value in local state, and
 * the other controls get fixed values and an empty handler. Most labels are real translations, so
 * the exhibits also show how the controls cope with the length of texts in each language.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { describeFailure } from '@/i18n/describeFailure';
import { desktopTypography } from '@/ui/desktop/desktopTokens';
import { Icon } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { Field } from '@/ui/input/Field';
import { SegmentedTabs } from '@/ui/input/SegmentedTabs';
import { Card } from '@/ui/list/Card';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { SwitchRow } from '@/ui/list/SwitchRow';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { LoadState } from '@/ui/status/LoadState';
import { StatusDot } from '@/ui/status/StatusDot';
import { Text, type TextStep } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { Tone } from '@/ui/theme/tones';
import { typography } from '@/ui/theme/typography';
import { Action, Exhibit, longTitle, nothing, Shelf, Stack } from '@/workbench/controls/Exhibit';

/** The controls from which screens are built. */
export function KitExhibits() {
  // A fragment and not a view, so that each exhibit becomes a direct child of the page that holds
  // it, spaced like the exhibits which that page adds itself.
  return (
    <>
      <Exhibit title="Screen">
        <Shelf>
          <Action label="A settings page" onPress={() => router.push('/workbench/settings')} />
        </Shelf>
      </Exhibit>
      <Texts />
      <Lists />
      <Fields />
      <Buttons />
      <LoadStates />
    </>
  );
}

/**
 * Read from the typography tables, so a step added there appears here by itself. Desktop steps get
 * a prefix: a key 'body' becomes 'desktop.body'. Object.keys gives plain strings, so the cast is
 * needed, and the compiler does not check that the built names are real steps.
 */
const steps = [
  ...Object.keys(typography),
  ...Object.keys(desktopTypography).map((step) => `desktop.${step}`),
] as TextStep[];
/**
 * Written out by hand, since a type leaves no values to loop over at run time. The compiler
 * rejects a name that is not a Tone but does not notice a missing one, so a new tone has to be
 * added here too.
 */
const tones: Tone[] = [
  'primary',
  'secondary',
  'tertiary',
  'muted',
  'brand',
  'error',
  'success',
  'warning',
];

/**
 * Each step and each tone is written in its own style, so the sample is also its label. In the
 * second shelf the icon sits inside the text, which shows whether the two line up and match in
 * colour. The last line nests a Text that names a tone but no step, to show how it fits into the
 * line around it.
 */
function Texts() {
  return (
    <Exhibit title="Text and icons">
      <Shelf>
        {steps.map((step) => (
          <Text key={step} step={step}>
            {step}
          </Text>
        ))}
      </Shelf>
      <Shelf>
        {tones.map((tone) => (
          <Text key={tone} step="secondary" tone={tone}>
            <Icon name="ellipse" size={12} tone={tone} /> {tone}
          </Text>
        ))}
      </Shelf>
      <Shelf>
        <Text step="metadata" tone="secondary">
          A small line with <Text tone="warning">a warning inside</Text>
        </Text>
      </Shelf>
    </Exhibit>
  );
}

/**
 * Puts the kinds of rows next to each other in sections: with a mark, expandable, busy, disabled,
 * switched, checked, with a picture and destructive. Three of them react, through the states
 * below.
 */
function Lists() {
  const { t } = useTranslation();
  const styles = useStyles();
  // Drives the first switch. The second one is fixed at false with an empty handler, so it stays
  // off however often it is pressed.
  const [muted, setMuted] = useState(true);
  // Sets the arrow of the version row and also decides whether the busy row below it exists at
  // all.
  const [open, setOpen] = useState(false);
  // A single value for three rows, so exactly one is checked. It is local to this exhibit:
  // choosing 'large' moves the check mark but leaves the font of the chat alone. Each choice also
  // ends the key of its translation, as in chat_font_large.
  const [size, setSize] = useState('medium');
  return (
    <Exhibit title="Grouped lists">
      <View style={styles.ground}>
        <Section>
          <Row
            icon="desktop-outline"
            title={t('machines')}
            mark={<StatusDot size={7} label={t('app_update_available')} />}
            value={t('machines_online_summary', { online: 2, total: 3 })}
            valueTone="success"
            onPress={nothing}
          />
          <Row
            icon="arrow-down-circle-outline"
            title={t('app_version')}
            value="1.0.0"
            expanded={open}
            onPress={() => setOpen(!open)}
          />
          {open && <Row icon="refresh" title={t('app_update_checking')} busy onPress={nothing} />}
          <Row icon="share-outline" title={t('spaces_share_room')} disabled onPress={nothing} />
        </Section>
        <Section title={t('spaces_notifications_title')} note={longTitle}>
          <SwitchRow
            title={t('spaces_mute_regular_notifications')}
            detail={t('spaces_mute_regular_notifications_help')}
            on={muted}
            onChange={setMuted}
          />
          <SwitchRow title={t('machine_auto_upgrade_title')} on={false} onChange={nothing} />
        </Section>
        <Section title={t('chat_font_size')}>
          {(['small', 'medium', 'large'] as const).map((choice) => (
            <Row
              key={choice}
              title={t(`chat_font_${choice}`)}
              checked={choice === size}
              onPress={() => setSize(choice)}
            />
          ))}
        </Section>
        <Section>
          <Row leading={<RoomIdentityAvatar name="小明" />} title="小明" detail="Desk · atlas" />
          <Row title={t('spaces_settings_name')} value={longTitle} onPress={nothing} />
          <Row destructive title={t('spaces_leave_room')} onPress={nothing} />
        </Section>
        <Card>
          <Text step="sectionTitle">{t('spaces_archived_title')}</Text>
          <Text step="secondary" tone="secondary">
            {t('spaces_archived_history_hint')}
          </Text>
        </Card>
      </View>
    </Exhibit>
  );
}

/**
 * The fields here have no value and no change handler from outside, so this exhibit needs no state
 * for what is typed. The long title is only the starting text of the last one. That field hides
 * its label but is still given one.
 */
function Fields() {
  const { t } = useTranslation();
  return (
    <Exhibit title="Fields">
      <Stack>
        <Field label={t('phone_field_label')} prefix="+86" placeholder={t('phone_placeholder')} />
        <Field required label={t('profile_nickname')} error={t('first_login_name_required')} />
        <Field label="Notes" hidesLabel multiline defaultValue={longTitle} />
      </Stack>
    </Exhibit>
  );
}

/**
 * The pill buttons appear twice, first on the page itself and then on the grouped background,
 * because a tone or a disabled look that stands out on one may fade on the other. The last button
 * leaves out pill and stands in a Stack, where it can take the full width.
 */
function Buttons() {
  const styles = useStyles();
  // The union matches the ids of the tabs, so setTab can be passed on directly as the handler.
  const [tab, setTab] = useState<'one' | 'two'>('one');
  return (
    <Exhibit title="Buttons">
      <Shelf>
        {(['brand', 'secondary', 'plain', 'destructive'] as const).map((tone) => (
          <Button key={tone} pill tone={tone} label={tone} onPress={nothing} />
        ))}
        <Button pill busy busyLabel="busy" label="busy" onPress={nothing} />
        <Button pill disabled label="disabled" onPress={nothing} />
        <Button pill disabled tone="secondary" label="disabled" onPress={nothing} />
      </Shelf>
      <View style={styles.ground}>
        <Shelf>
          <Button pill label="brand" onPress={nothing} />
          <Button pill tone="secondary" label="secondary" onPress={nothing} />
          <Button pill disabled label="disabled" onPress={nothing} />
          <Button pill disabled tone="secondary" label="disabled" onPress={nothing} />
        </Shelf>
      </View>
      <Stack>
        <Button icon="add" label="As wide as its place" onPress={nothing} />
        <SegmentedTabs
          tabs={[
            { id: 'one', label: 'One way' },
            { id: 'two', label: 'Another' },
          ]}
          selected={tab}
          onSelect={setTab}
        />
      </Stack>
    </Exhibit>
  );
}

/**
 * One sample for each of five states: loading, empty, failed, forbidden and offline. The failed
 * one gets its text from describeFailure, called with an error whose message is JSON, so it also
 * shows what a person gets to read in such a case. The offline one is compact and stands in a
 * Stack, which gives it side padding.
 */
function LoadStates() {
  const { t } = useTranslation();
  return (
    <Exhibit title="Load states">
      <LoadState state="loading" text={t('machines_loading')} />
      <LoadState state="empty" icon="cube-outline" text={t('agents_empty')}>
        <Button pill label={t('agents_create')} onPress={nothing} />
      </LoadState>
      <LoadState
        state="failed"
        title={t('machines_load_failed_title')}
        text={describeFailure(new Error('{"error":"Service unavailable"}'))}
        onRetry={nothing}
      />
      <LoadState state="forbidden" text={t('spaces_no_permission')} />
      <Stack>
        <LoadState
          compact
          state="offline"
          title={t('machines_cached_offline_title')}
          text={t('machines_cached_offline_body')}
          onRetry={nothing}
        />
      </Stack>
    </Exhibit>
  );
}

/**
 * The ground is a function of the theme's colours, so it changes along with the theme. Lists and
 * Buttons both use it to show their controls on the grouped background.
 */
const useStyles = themedStyles((colors) => ({
  ground: { gap: 20, padding: 16, backgroundColor: colors.groupedBackground },
}));
