import { getProjectStorageItem, removeProjectStorageItem, setProjectStorageItem } from "../../../core";
import { toSlashRelativePath } from "../../../files";

/** Text of a file that the user hasn't saved. It outlives the window. */
export interface StoredEdit {
  content: string;
  /** milliseconds */
  modifiedAt: number;
  /** text from before the file changed on disk, which the user may still want */
  older?: string;
}

const keyOf = (projectPath: string, path: string): string =>
  `edited-file:${toSlashRelativePath(projectPath, path)}`;

export function readStoredEdit(projectPath: string, path: string): StoredEdit | null {
  const edit = getProjectStorageItem<Partial<StoredEdit>>(projectPath, keyOf(projectPath, path));
  return typeof edit?.modifiedAt === "number" ? { content: "", ...edit, modifiedAt: edit.modifiedAt } : null;
}

/** Answers whether there was room for it. */
export const storeEdit = (projectPath: string, path: string, edit: StoredEdit): boolean =>
  setProjectStorageItem(projectPath, keyOf(projectPath, path), edit);

export const removeStoredEdit = (projectPath: string, path: string): void =>
  removeProjectStorageItem(projectPath, keyOf(projectPath, path));
