import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { AttachmentCard, AttachmentStrip, AttachmentVisual } from '@/chat/composer/AttachmentStrip';
import type { FileChoice } from '@/chat/composer/fileChoices';
import { keepsColors } from '@/platform/highContrast';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { themedStyles } from '@/ui/theme/themedStyles';
import { CircularProgress } from './CircularProgress';
import { type ChatUploadTask, isStuck, isUnfinished, isVideoTask, thumbnailOf } from './uploadTask';
import { useUploadAnnouncement } from './useUploadAnnouncement';

export interface UploadStripProps {
  uploadTasks: readonly ChatUploadTask[];
  choices?: readonly FileChoice[];
  onCancelUpload(taskId: string): void;
  onPreviewUpload?(task: ChatUploadTask): void;
}

/** The attachments of a chat's draft, with the progress of their uploads. */
export function UploadStrip({ uploadTasks, choices, ...actions }: UploadStripProps) {
  useUploadAnnouncement(uploadTasks);
  return (
    <AttachmentStrip choices={choices}>
      {uploadTasks.map((task) => (
        <UploadCard key={task.id} task={task} {...actions} />
      ))}
    </AttachmentStrip>
  );
}

type CardProps = Omit<UploadStripProps, 'uploadTasks' | 'choices'> & { task: ChatUploadTask };

function UploadCard({ task, onCancelUpload, onPreviewUpload }: CardProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const percent = Math.round(task.progress * 100);
  // An unfinished upload has no preview, because the machine has no file at this path, or an older one.
  const preview = isUnfinished(task) ? undefined : onPreviewUpload;
  const { name } = task;
  const state = isStuck(task)
    ? `${name}, ${t('upload_failed')}`
    : t('upload_progress', { name, percent });
  return (
    <AttachmentCard
      name={name}
      // The card is a button, of which screen readers read only the label.
      label={isUnfinished(task) ? state : name}
      visual={<Visual task={task} />}
      onPress={preview && (() => preview(task))}
      onRemove={() => onCancelUpload(task.id)}
    >
      {isStuck(task) && (
        <Text step="metadata" tone="error" numberOfLines={1}>
          {t('upload_failed')}
        </Text>
      )}
      {isUnfinished(task) && !isStuck(task) && (
        <View {...keepsColors} style={styles.track}>
          <View style={[styles.bar, { width: `${percent}%` }]} />
        </View>
      )}
    </AttachmentCard>
  );
}

/** Uses `memo`, because each key press draws the strip, and a thumbnail may be a whole picture in base64. */
const Visual = memo(DrawnVisual);

function DrawnVisual({ task }: { task: ChatUploadTask }) {
  // A picture that can't be sent shows no thumbnail, so that it looks different from the others.
  if (isStuck(task)) return <AttachmentVisual icon={ICONS.failed} />;
  return (
    <AttachmentVisual
      uri={thumbnailOf(task)}
      icon={ICONS[task.kind === 'file' && isVideoTask(task) ? 'video' : task.kind]}
      progress={
        isUnfinished(task) && (
          <CircularProgress progress={task.progress} size={24} color={fixedColors.onColor} />
        )
      }
    />
  );
}

const ICONS = {
  image: { name: 'image-outline', tone: 'brand' },
  video: { name: 'film-outline', tone: 'brand' },
  folder: { name: 'folder-outline', tone: 'secondary' },
  file: { name: 'document-outline', tone: 'secondary' },
  failed: { name: 'alert-circle-outline', tone: 'error' },
} as const;

const useStyles = themedStyles((colors) => ({
  track: { height: 3, borderRadius: 2, backgroundColor: colors.selectionBackgroundInactive },
  bar: { height: 3, borderRadius: 2, backgroundColor: colors.brand },
}));
