/** A phone clears an app's data only when the person asks for it. */
export const keepSiteData = async (): Promise<void> => {};

export const isHelpedByReload: boolean = false;
