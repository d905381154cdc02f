import { create } from 'zustand';
import type { Attachment, PickedFile } from '@/model/message/attachment';

/** What the sheet for a new session begins with: the project, and the preselected agent and model. */
export interface ProjectLaunchContext {
  machineId: string;
  machineName: string;
  projectName: string;
  workDir: string;
  preferredAgentType?: string;
  preferredModelId?: string | null;
}

type OnFilesPicked = (files: PickedFile[]) => void;

interface SheetsState {
  machinePickerOpen: boolean;
  addMachineOpen: boolean;
  attachOpen: boolean;
  projectLaunchOpen: boolean;
  fileDrawerOpen: boolean;
  fileRefPickerOpen: boolean;
  /** Any value that the component has passed to `openAttach`. */
  attachContext: unknown;
  projectLaunchContext: ProjectLaunchContext | null;
  pendingAttachments: Attachment[];
  onAttachFilesPicked: OnFilesPicked | null;
}

interface SheetsActions {
  openMachinePicker: () => void;
  closeMachinePicker: () => void;
  openAddMachine: () => void;
  closeAddMachine: () => void;
  openFileDrawer: () => void;
  closeFileDrawer: () => void;
  openFileRefPicker: () => void;
  closeFileRefPicker: () => void;
  openAttach: (context: unknown, onFilesPicked?: OnFilesPicked | null) => void;
  closeAttach: () => void;
  openProjectLaunch: (context: ProjectLaunchContext) => void;
  closeProjectLaunch: () => void;
  setPendingAttachments: (attachments: Attachment[]) => void;
  clearPendingAttachments: () => void;
}

export type SheetsStore = SheetsState & SheetsActions;

/**
 * Which of the app-wide sheets is open, and what it was opened with. The app never opens the attach sheet or the
 * picker for file references, and never sets `pendingAttachments`.
 */
export const useSheetsStore = create<SheetsStore>()((set) => ({
  machinePickerOpen: false,
  addMachineOpen: false,
  attachOpen: false,
  projectLaunchOpen: false,
  fileDrawerOpen: false,
  fileRefPickerOpen: false,
  attachContext: null,
  projectLaunchContext: null,
  pendingAttachments: [],
  onAttachFilesPicked: null,

  openMachinePicker: () => set({ machinePickerOpen: true }),
  closeMachinePicker: () => set({ machinePickerOpen: false }),
  openAddMachine: () => set({ addMachineOpen: true }),
  closeAddMachine: () => set({ addMachineOpen: false }),
  openFileDrawer: () => set({ fileDrawerOpen: true }),
  closeFileDrawer: () => set({ fileDrawerOpen: false }),
  openFileRefPicker: () => set({ fileRefPickerOpen: true }),
  closeFileRefPicker: () => set({ fileRefPickerOpen: false }),

  openAttach: (attachContext, onFilesPicked = null) =>
    set({ attachOpen: true, attachContext, onAttachFilesPicked: onFilesPicked }),
  closeAttach: () => set({ attachOpen: false, onAttachFilesPicked: null }),

  openProjectLaunch: (projectLaunchContext) =>
    set({ projectLaunchOpen: true, projectLaunchContext }),
  closeProjectLaunch: () => set({ projectLaunchOpen: false, projectLaunchContext: null }),

  setPendingAttachments: (pendingAttachments) => set({ pendingAttachments }),
  clearPendingAttachments: () => set({ pendingAttachments: [] }),
}));
