import { type RefObject, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView, TextInput, useWindowDimensions, View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { modelChoices } from '@/chat/session/modelChoices';
import { modelName } from '@/projects/launch/agentModels';
import { desktopControlMetrics, desktopTypography } from '@/ui/desktop/desktopTokens';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import { filterDesktopModels } from './contextControlRules';
import { DesktopContextPopover, MenuRow } from './DesktopContextPopover';

interface Props {
  chat: Chat;
  buttonRef: RefObject<View | null>;
  onClose(press?: MouseEvent): void;
}

/**
 * The menu of models. This component is mounted only while the menu is open, so that the search starts
 * empty each time.
 */
export function DesktopModelMenu({ chat, ...popover }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { colors } = useTheme();
  const [search, setSearch] = useState('');
  const facts = useModelState(chat);
  const { agentModelLabel, followsAgentModel, agentIdentityId } = facts;
  const { choices, selectedId } = modelChoices(facts);
  const { modelSelectorBusy, modelRefreshBusy } = useModelState(chat.sessionActions);
  const { handleRefreshModels, handleFollowAgentModel, handleModelSelect } = chat.sessionActions;
  const namedModels = choices.map((model) => ({ ...model, name: modelName(model) }));
  const found = filterDesktopModels(namedModels, search);
  const maxHeight = Math.max(80, useWindowDimensions().height - 160);

  return (
    <DesktopContextPopover
      {...popover}
      label={t('model_selector_title')}
      width={desktopControlMetrics.popoverWidth}
      estimatedHeight={420}
      testID="desktop-model-menu"
    >
      <View style={styles.header}>
        <Text step="desktop.sectionTitle" style={styles.title}>
          {t('model_selector_title')}
        </Text>
        <AccessibleButton
          accessibilityLabel={t('model_selector_refresh')}
          busy={modelRefreshBusy}
          disabled={modelSelectorBusy}
          onPress={() => void handleRefreshModels()}
          style={styles.refresh}
          testID="desktop-model-refresh"
        >
          {modelRefreshBusy ? (
            <Spinner aria-hidden size={16} />
          ) : (
            <Icon name="refresh" size={16} tone="secondary" />
          )}
        </AccessibleButton>
      </View>
      <TextInput
        value={search}
        onChangeText={setSearch}
        placeholder={t('model_selector_search')}
        placeholderTextColor={colors.textSecondary}
        accessibilityLabel={t('model_selector_search')}
        autoCapitalize="none"
        autoCorrect={false}
        style={styles.search}
        testID="desktop-model-search"
      />
      <ScrollView keyboardShouldPersistTaps="handled" style={{ maxHeight }}>
        {found.length === 0 && (
          <Text step="desktop.metadata" tone="secondary" style={styles.note}>
            {t('model_selector_no_results')}
          </Text>
        )}
        {agentIdentityId && (
          <MenuRow
            label={t('model_follow_agent')}
            description={agentModelLabel}
            selected={followsAgentModel}
            disabled={modelSelectorBusy}
            onPress={() => void handleFollowAgentModel()}
            testID="desktop-model-follow"
          />
        )}
        {found.map((model) => (
          <MenuRow
            key={model.id}
            label={model.name}
            description={model.description}
            selected={model.id === selectedId}
            disabled={modelSelectorBusy}
            onPress={() => void handleModelSelect(model.id)}
            testID={`desktop-model-${model.id}`}
          />
        ))}
      </ScrollView>
    </DesktopContextPopover>
  );
}

const useStyles = themedStyles((colors) => ({
  header: { flexDirection: 'row', alignItems: 'center', paddingLeft: 10 },
  title: { flex: 1 },
  refresh: {
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
  },
  search: {
    ...desktopTypography.control,
    height: desktopControlMetrics.compactControlHeight,
    marginHorizontal: 4,
    marginBottom: 6,
    paddingHorizontal: 8,
    borderWidth: 1,
    borderRadius: desktopControlMetrics.radiusSmall,
    borderColor: colors.border,
    color: colors.text,
    outlineColor: colors.brand,
  },
  note: { paddingHorizontal: 10, paddingVertical: 8 },
}));
