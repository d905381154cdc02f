import { PreviewNote } from '@/files/preview/PreviewNote';
import type { FsDirectoryListing, FsEntry } from '@/model/machine/fsListing';
import { formatSize } from '@/model/text/formatSize';
import { visibleName } from '@/model/text/visibleText';
import { Icon } from '@/ui/Icon';
import { LongList } from '@/ui/list/LongList';
import { Row } from '@/ui/list/Row';

interface Props {
  directory: FsDirectoryListing;
  emptyLabel: string;
  onOpenEntry: (entry: FsEntry) => void;
}

export function DirectoryPreview({ directory, emptyLabel, onOpenEntry }: Props) {
  if (directory.entries.length === 0) return <PreviewNote text={emptyLabel} />;
  return (
    <LongList
      key={directory.path}
      data={directory.entries}
      keyExtractor={({ path }) => path}
      renderItem={({ item }) => (
        <Row
          icon={item.isDir ? 'folder-outline' : 'document-outline'}
          title={visibleName(item.name)}
          titleLines={1}
          detail={
            item.isDir || item.size === undefined ? visibleName(item.path) : formatSize(item.size)
          }
          detailLines={1}
          chevron={item.isDir}
          trailing={!item.isDir && <Icon name="eye-outline" size={18} tone="tertiary" />}
          accessibilityLabel={item.name}
          onPress={() => onOpenEntry(item)}
          testID="directory-entry"
        />
      )}
      testID="directory-preview"
    />
  );
}
