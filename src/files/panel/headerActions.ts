export type FileDrawerActionId =
  'upload' | 'upload-folder' | 'tree' | 'refresh' | 'toggle-hidden' | 'close';

export type FilePreviewActionId = 'edit' | 'insert-ref' | 'refresh' | 'download' | 'close';

export const getFileDrawerActionIds = (fullscreen: boolean): FileDrawerActionId[] =>
  fullscreen
    ? ['upload', 'upload-folder', 'refresh', 'toggle-hidden']
    : ['upload', 'upload-folder', 'tree', 'refresh', 'toggle-hidden', 'close'];

export const getFilePreviewActionIds = (
  fullscreen: boolean,
  markdown = false,
): FilePreviewActionId[] => [
  ...(markdown ? (['edit'] as const) : []),
  'insert-ref',
  'refresh',
  'download',
  ...(fullscreen ? [] : (['close'] as const)),
];
