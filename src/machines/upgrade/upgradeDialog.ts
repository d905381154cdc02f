import { create } from 'zustand';

/** The machine whose upgrade dialog is open. */
export const useUpgradeDialog = create<{ machineId: string | null }>(() => ({ machineId: null }));

export const openUpgradeDialog = (machineId: string) => useUpgradeDialog.setState({ machineId });

export const closeUpgradeDialog = () => useUpgradeDialog.setState({ machineId: null });
