import { memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Image, Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { AccessibleButton } from '@/ui/AccessibleButton';
import { fixedColors } from '@/ui/fixedColors';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/themedStyles';
import { CircularProgress } from './CircularProgress';
import { type ChatUploadTask, isUnfinished, isVideoTask, thumbnailOf } from './uploadTask';

export interface UploadStripProps {
  uploadTasks: readonly ChatUploadTask[];
  onCancelUpload(taskId: string): void;
  onPreviewUpload?(task: ChatUploadTask): void;
}

/** The attachments of a draft, each on a card. */
export function UploadStrip({ uploadTasks, ...actions }: UploadStripProps) {
  const styles = useStyles();
  if (uploadTasks.length === 0) return null;
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.strip}
      contentContainerStyle={styles.cards}
    >
      {uploadTasks.map((task) => (
        <UploadCard key={task.id} task={task} {...actions} />
      ))}
    </ScrollView>
  );
}

type CardProps = Omit<UploadStripProps, 'uploadTasks'> & { task: ChatUploadTask };

function UploadCard({ task, onCancelUpload, onPreviewUpload }: CardProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const percent = Math.round(task.progress * 100);
  return (
    <View style={styles.card} testID="upload-card">
      <Pressable
        role="button"
        accessibilityLabel={task.name}
        // Until it is finished its path is a guess, at which the machine holds nothing, or an older file.
        disabled={!onPreviewUpload || isUnfinished(task)}
        onPress={() => onPreviewUpload?.(task)}
        style={styles.body}
      >
        <Visual task={task} />
        <View style={styles.words}>
          <Text step="metadata" numberOfLines={1}>
            {task.name}
          </Text>
          {isUnfinished(task) && (
            <View role="progressbar" aria-valuenow={percent} style={styles.track}>
              <View style={[styles.bar, { width: `${percent}%` }]} />
            </View>
          )}
        </View>
      </Pressable>
      <AccessibleButton
        accessibilityLabel={`${t('remove')} ${task.name}`}
        onPress={() => onCancelUpload(task.id)}
        style={styles.cancel}
        testID="upload-cancel"
      >
        <Icon name="close" size={18} tone="secondary" />
      </AccessibleButton>
    </View>
  );
}

/** A key press draws the strip again, and a thumbnail may be a whole picture in base64. */
const Visual = memo(DrawnVisual);

function DrawnVisual({ task }: { task: ChatUploadTask }) {
  const styles = useStyles();
  const uri = thumbnailOf(task);
  // A phone draws no SVG here, and no damaged picture.
  const [undrawable, setUndrawable] = useState(false);
  if (!uri || undrawable) {
    const icon = ICONS[task.kind === 'file' && isVideoTask(task) ? 'video' : task.kind];
    return (
      <View style={[styles.visual, icon.tone === 'brand' && styles.tinted]}>
        <Icon {...icon} size={20} />
      </View>
    );
  }
  return (
    <View style={styles.visual}>
      <Image source={{ uri }} onError={() => setUndrawable(true)} style={StyleSheet.absoluteFill} />
      {isUnfinished(task) && (
        <View style={styles.shade}>
          <CircularProgress progress={task.progress} size={24} color={fixedColors.onColor} />
        </View>
      )}
    </View>
  );
}

const ICONS = {
  image: { name: 'image-outline', tone: 'brand' },
  video: { name: 'film-outline', tone: 'brand' },
  folder: { name: 'folder-outline', tone: 'secondary' },
  file: { name: 'document-outline', tone: 'secondary' },
} as const;

const centred = { alignItems: 'center', justifyContent: 'center' } as const;

const useStyles = themedStyles((colors) => ({
  // The cards scroll to the edges of the screen.
  strip: { flexGrow: 0, marginHorizontal: -12 },
  cards: { gap: 8, paddingHorizontal: 12 },
  card: {
    minWidth: 180,
    maxWidth: 240,
    flexDirection: 'row',
    borderWidth: 1,
    borderRadius: 14,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  body: {
    flexGrow: 1,
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    padding: 6,
    paddingRight: 0,
  },
  visual: {
    ...centred,
    width: 44,
    height: 44,
    borderRadius: 9,
    overflow: 'hidden',
    backgroundColor: colors.selectionBackgroundInactive,
  },
  tinted: { backgroundColor: colors.brandLight },
  shade: { ...StyleSheet.absoluteFill, ...centred, backgroundColor: fixedColors.scrim },
  words: { flexGrow: 1, flexShrink: 1, gap: 6 },
  track: { height: 3, borderRadius: 2, backgroundColor: colors.selectionBackgroundInactive },
  bar: { height: 3, borderRadius: 2, backgroundColor: colors.brand },
  cancel: { ...centred, width: 40 },
}));
