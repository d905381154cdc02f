import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { MachineAgentModel } from '@/model/machine/machine';
import { Field } from '@/ui/input/Field';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { useBriefLock } from '@/ui/useBriefLock';
import { modelName } from './agentModels';
import { groupModels, type ModelGroup } from './modelGroups';
import { RefreshButton } from './RefreshButton';

interface ModelSelectorSheetProps {
  isOpen: boolean;
  onClose: () => void;
  agentLabel: string;
  models: readonly MachineAgentModel[];
  effectiveModelId?: string | null;
  /** Whether a choice is being applied. Meanwhile nothing can be chosen, and the sheet stays open for a while. */
  selectBusy: boolean;
  /** The sheet doesn't close by itself after a choice. */
  onSelectModel: (modelId: string) => void;
  followsAgentModel?: boolean;
  followAgentDescription?: string;
  /** If given, a row lets the session always use its agent's model. */
  onFollowAgentModel?: () => void;
  /** If given, a button loads the list again. */
  onRefreshModels?: () => void;
  refreshBusy?: boolean;
  preferDialogOnWeb?: boolean;
  /** Adds a search field, and puts the default and the recent models first. */
  searchable?: boolean;
  recentModelIds?: readonly string[];
}

export function ModelSelectorSheet(props: ModelSelectorSheetProps) {
  const { selectBusy, onRefreshModels } = props;
  const { t } = useTranslation();
  const { colors } = useTheme();
  const isLocked = useBriefLock(selectBusy);
  return (
    <BottomSheet
      isOpen={props.isOpen}
      onClose={() => isLocked || props.onClose()}
      title={t('model_selector_title')}
      preferDialogOnWeb={props.preferDialogOnWeb}
      bodyBackgroundColor={colors.groupedBackground}
      headerLeft={
        onRefreshModels && (
          <RefreshButton
            label={t('model_selector_refresh')}
            busy={props.refreshBusy}
            disabled={selectBusy}
            onPress={onRefreshModels}
            testID="model-selector-refresh"
          />
        )
      }
    >
      {props.models.length > 0 ? (
        <ModelList {...props} />
      ) : (
        <LoadState state="empty" icon="cube-outline" text={t('model_list_empty')} />
      )}
    </BottomSheet>
  );
}

/** Mounted only while the sheet is open, so that every opening starts with an empty search. */
function ModelList(props: ModelSelectorSheetProps) {
  const { models, recentModelIds = [], followsAgentModel = false, selectBusy } = props;
  const { t } = useTranslation();
  const { colors } = useTheme();
  const [search, setSearch] = useState('');
  const groups: ModelGroup[] = props.searchable
    ? groupModels(models, recentModelIds, search)
    : [{ models }];

  return (
    <View style={styles.list} testID="model-selector">
      <View style={styles.head}>
        <Text step="sectionTitle" style={styles.agent}>
          {props.agentLabel}
        </Text>
        {props.searchable && (
          <Field
            role="searchbox"
            label={t('model_selector_search')}
            hidesLabel
            placeholder={t('model_selector_search')}
            value={search}
            onChangeText={setSearch}
            autoCapitalize="none"
            autoCorrect={false}
            returnKeyType="search"
            style={[styles.search, { backgroundColor: colors.groupedSurface }]}
          />
        )}
      </View>
      {props.onFollowAgentModel && (
        <Section>
          <Row
            title={t('model_follow_agent')}
            detail={props.followAgentDescription}
            checked={followsAgentModel}
            disabled={selectBusy}
            onPress={props.onFollowAgentModel}
            testID="model-follow-agent"
          />
        </Section>
      )}
      {groups.map(({ heading, models: listed }) => (
        <Section key={heading ?? ''} title={heading && t(heading)} testID={heading}>
          {listed.map((model) => (
            <Row
              key={model.id}
              title={modelName(model)}
              detail={model.description}
              checked={!followsAgentModel && model.id === props.effectiveModelId}
              disabled={selectBusy}
              onPress={() => props.onSelectModel(model.id)}
              testID={`model-row-${model.id}`}
            />
          ))}
        </Section>
      ))}
      {groups.length === 0 && (
        <LoadState state="empty" icon="search-outline" text={t('model_selector_no_results')} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  list: { gap: 16, paddingTop: 16 },
  head: { gap: 12 },
  agent: { paddingHorizontal: 16 },
  search: { minHeight: 46 },
});
