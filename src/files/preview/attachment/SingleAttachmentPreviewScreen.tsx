import { useTranslation } from 'react-i18next';
import { FilePreview } from '@/files/preview/FilePreview';
import { PreviewHeader } from '@/files/preview/PreviewHeader';
import { SAVE_NOTICES } from '@/files/transfer/saveNotices';
import { describeFailure } from '@/i18n/describeFailure';
import type { Attachment } from '@/model/message/attachment';
import { formatLocalResourceLineLabel } from '@/model/message/localResource';
import { formatSize } from '@/model/text/formatSize';
import { LARGEST_IN_MEMORY } from '@/platform/files';
import { useAppConnectivityStatus } from '@/sync/relay/status/useAppConnectivityStatus';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Toast, useToast } from '@/ui/status/Toast';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import { createAttachmentPreview, shownItem } from './attachmentPreview';
import { DirectoryPreview } from './DirectoryPreview';

interface Props {
  machineId: string | null | undefined;
  item: Attachment;
  line?: number;
  endLine?: number;
}

export function SingleAttachmentPreviewScreen({ machineId, item, line, endLine }: Props) {
  const { t } = useTranslation();
  const goBack = useGoBack();
  const { toast, showToast, hideToast } = useToast();
  const [state, model] = useModel(
    () => createAttachmentPreview(machineId, item),
    [machineId, item],
  );
  const { preview, progress } = state;
  const { name, path } = shownItem(state);
  // While the app is still connecting, an error is not shown: the file was only requested too early.
  const isReachable = useAppConnectivityStatus() === 'connected';
  const isConnecting = useRelayConnectivitySnapshot()?.phase !== 'connected' && isReachable;
  const error = isConnecting ? '' : preview.error;

  async function download() {
    const outcome = await model.download();
    if (!outcome) return;
    const { name, result } = outcome;
    if (result === 'too-large') {
      showToast(t('file_too_large', { max: formatSize(LARGEST_IN_MEMORY) }));
    } else {
      const { key, tone } = SAVE_NOTICES[result];
      showToast(t(key, { name }), tone);
    }
  }

  return (
    <Screen
      header={
        <PreviewHeader
          name={name}
          detail={path}
          suffix={formatLocalResourceLineLabel({ rawPath: path, path, line, endLine })}
          onClose={goBack}
          onDownload={download}
          progress={
            progress !== null && (
              <Text step="compactAction" tone="brand">
                {progress}%
              </Text>
            )
          }
        />
      }
      testID="attachment-preview"
    >
      {preview.directory ? (
        <DirectoryPreview
          directory={preview.directory}
          emptyLabel={t('empty_dir')}
          onOpenEntry={model.openEntry}
        />
      ) : (
        <FilePreview
          filename={name}
          content={preview.content}
          data={preview.data}
          error={error && describeFailure(error, t('project_file_preview_error'))}
          loading={state.loading || error !== preview.error}
          targetLine={line}
          targetEndLine={endLine}
          onImageBackdropPress={goBack}
        />
      )}
      {toast && <Toast visible {...toast} duration={4000} onHide={hideToast} />}
    </Screen>
  );
}
