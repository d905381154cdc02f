import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Keyboard, Pressable, StyleSheet, View } from 'react-native';
import { DirBrowser } from '@/machines/directory/DirBrowser';
import { getProjectDirName } from '@/model/project/projectGroups';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Field } from '@/ui/input/Field';
import { FieldLabel } from '@/ui/input/FieldLabel';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { Text } from '@/ui/Text';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import type { AgentWorkspaceProject } from './availablePlaces';

interface Props {
  machineId: string;
  workDir: string;
  /** The projects on the machine. */
  projects: readonly AgentWorkspaceProject[];
  onChange: (workDir: string) => void;
  onEnter: () => void;
  onLeave: () => void;
  onChooseProject: (project: AgentWorkspaceProject) => void;
}

/** The working directory: typed, taken from a project, or chosen from the machine's folders. */
export function WorkDirField(props: Props) {
  const { machineId, workDir, projects, onChange, onChooseProject } = props;
  const { t } = useTranslation();
  const [isFocused, setFocused] = useState(false);
  const [sheet, setSheet] = useState<'projects' | 'browser' | null>(null);
  const open = (next: typeof sheet) => () => {
    Keyboard.dismiss();
    setSheet(next);
  };
  const isShortened = !isFocused && workDir !== '';

  return (
    <View style={styles.field}>
      <View style={styles.heading}>
        <FieldLabel required>{t('agents_work_directory')}</FieldLabel>
        {projects.length > 0 && (
          <Pressable
            role="button"
            hitSlop={12}
            onPress={open('projects')}
            testID="agent-choose-project"
          >
            <Text step="metadata" tone="brand">
              {t('agents_project_quick_select')}
            </Text>
          </Pressable>
        )}
      </View>
      <View>
        <Field
          label={t('agents_work_directory')}
          hidesLabel
          required
          value={workDir}
          onChangeText={onChange}
          onFocus={() => {
            setFocused(true);
            props.onEnter();
          }}
          onBlur={() => {
            setFocused(false);
            props.onLeave();
          }}
          placeholder={t('agents_start_directory_placeholder')}
          autoCapitalize="none"
          autoCorrect={false}
          inputStyle={isShortened && styles.covered}
          action={
            <View style={styles.browse}>
              <HeaderIconButton
                icon="folder-open-outline"
                iconSize={22}
                label={t('agents_browse_work_directory')}
                disabled={!machineId}
                onPress={open('browser')}
                testID="agent-browse-work-dir"
              />
            </View>
          }
          testID="agent-work-dir-input"
        />
        {isShortened && <ShortPath path={workDir} />}
      </View>
      <BottomSheet
        isOpen={sheet === 'projects'}
        onClose={() => setSheet(null)}
        title={t('agents_choose_work_directory')}
        closeLabel={t('done')}
      >
        <Section style={styles.projects}>
          {projects.map((project) => (
            <Row
              key={project.workDir}
              icon="folder-outline"
              title={getProjectDirName(project.workDir)}
              titleLines={1}
              detail={project.workDir}
              detailLines={2}
              checked={project.workDir === workDir}
              onPress={() => {
                onChooseProject(project);
                setSheet(null);
              }}
              testID="agent-project-option"
            />
          ))}
        </Section>
      </BottomSheet>
      {sheet === 'browser' && (
        <DirBrowser
          machineId={machineId}
          initialPath={workDir.trim() || '~'}
          onSelect={onChange}
          onClose={() => setSheet(null)}
        />
      )}
    </View>
  );
}

/** The shortened path. It is drawn over the input's own text, but presses go to the input. */
const ShortPath = ({ path }: { path: string }) => (
  <View aria-hidden style={styles.path}>
    <MiddleEllipsisText style={styles.line}>{path}</MiddleEllipsisText>
  </View>
);

const styles = StyleSheet.create({
  field: { gap: 8 },
  heading: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    columnGap: 12,
    rowGap: 4,
  },
  // The text is hidden by its colour. With the opacity 0, iOS would ignore presses.
  covered: { color: '#ffffff00' },
  browse: { marginRight: 4 },
  path: {
    ...StyleSheet.absoluteFill,
    // The part of the field in which the input draws its text.
    left: 17,
    right: 52,
    flexDirection: 'row',
    alignItems: 'center',
    pointerEvents: 'none',
  },
  line: { flexShrink: 1 },
  projects: { marginTop: 16 },
});
