/** What every stack passes to its screens; `statusBarStyle` colours the bar's text and icons. */
export const getNativeStatusBarOptions = (isDark: boolean) =>
  ({
    statusBarStyle: isDark ? 'light' : 'dark',
    statusBarHidden: false,
    statusBarAnimation: 'none',
  }) as const;
