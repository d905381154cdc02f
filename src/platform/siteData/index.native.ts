/** Nothing to do: a phone deletes an app's data only if the person wants this. */
export const keepSiteData = async (): Promise<void> => {};

export const savingRemedy = 'space';
