import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { type ChatUploadTask, isUnfinished } from './uploadTask';

interface ChatUploadsState {
  uploadTasks: readonly ChatUploadTask[];
  /** Whether any task is unfinished. Aborted tasks count too. */
  isUploading: boolean;
}

/** The composer's attachments. `latest` also finds attachments that have left the composer with a message. */
export function createUploadList() {
  const store = createStore<ChatUploadsState>()(() => ({ uploadTasks: [], isUploading: false }));
  const latest = new Map<string, ChatUploadTask>();
  const tasks = () => store.getState().uploadTasks;
  const show = (uploadTasks: readonly ChatUploadTask[]) =>
    store.setState({ uploadTasks, isUploading: uploadTasks.some(isUnfinished) });
  const hide = (id: string) => show(tasks().filter((task) => task.id !== id));

  return {
    ...readable(store),
    show,
    hide,
    latest: (id: string) => latest.get(id),
    find: (id: string) => tasks().find((task) => task.id === id),

    add(task: ChatUploadTask): void {
      latest.set(task.id, task);
      show([...tasks(), task]);
    },
    change(id: string, changes: Partial<ChatUploadTask>): void {
      const task = latest.get(id);
      if (!task) return;
      const changed = { ...task, ...changes };
      latest.set(id, changed);
      show(tasks().map((shown) => (shown.id === id ? changed : shown)));
    },
    /** Forgets a task that has failed. */
    drop(id: string): void {
      latest.delete(id);
      hide(id);
    },
  };
}
