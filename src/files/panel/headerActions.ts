export type FileDrawerActionId =
  'upload' | 'upload-folder' | 'tree' | 'refresh' | 'toggle-hidden' | 'close';

export type FilePreviewActionId = 'edit' | 'insert-ref' | 'refresh' | 'download' | 'close';

export const getFileDrawerActionIds = (
  fullscreen: boolean,
  mayChange = true,
): FileDrawerActionId[] => [
  ...(mayChange ? (['upload', 'upload-folder'] as const) : []),
  ...(fullscreen ? [] : (['tree'] as const)),
  'refresh',
  'toggle-hidden',
  ...(fullscreen ? [] : (['close'] as const)),
];

export const getFilePreviewActionIds = (
  fullscreen: boolean,
  markdown = false,
  mayChange = true,
): FilePreviewActionId[] => [
  ...(markdown && mayChange ? (['edit'] as const) : []),
  ...(mayChange ? (['insert-ref'] as const) : []),
  'refresh',
  'download',
  ...(fullscreen ? [] : (['close'] as const)),
];
