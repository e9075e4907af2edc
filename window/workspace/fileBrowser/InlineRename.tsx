import { useEffect, useRef, useState } from "react";
import type { FileTreeNode } from "../../../contract";
import { fileSystemService, useFileBrowserStore } from "../../files";
import { useTranslation } from "../../i18n";
import { isCommitEnterKey, useFieldFocus } from "../../kit";
import styles from "./FileTree.module.css";

const parentOf = (path: string): string => {
  const end = Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\"));
  return end > 0 ? path.slice(0, end) : path;
};

export function InlineRename({ node }: { node: FileTreeNode }) {
  const { t } = useTranslation();
  const field = useRef<HTMLInputElement>(null);
  const [name, setName] = useState(node.name);
  const [error, setError] = useState("");
  const isSaving = useRef(false);
  const cancel = () => useFileBrowserStore.getState().setEditingNode(null);

  useFieldFocus(field);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the selection is the user's once the field has appeared
  useEffect(() => {
    // What the user types replaces a file's name, but not its extension.
    const dot = node.is_directory ? -1 : node.name.lastIndexOf(".");
    field.current?.setSelectionRange(0, dot > 0 ? dot : node.name.length);
  }, []);

  const save = async () => {
    const newName = name.trim();
    if (!newName || isSaving.current) return;
    isSaving.current = true;
    // If only the case changes, Windows and macOS would find the entry itself and call the name taken.
    const problem =
      newName.toLowerCase() === node.name.toLowerCase()
        ? null
        : await fileSystemService.validateNodeName(newName, node.is_directory, parentOf(node.path));
    if (!problem) await useFileBrowserStore.getState().renameNodeInTree(node.path, newName);
    isSaving.current = false;
    // Only seen after a failure, since a successful rename removes this field.
    setError(problem || t("fileBrowser:rename.failed"));
  };

  return (
    <>
      <input
        ref={field}
        className={styles.field}
        aria-label={t("fileBrowser:actions.rename")}
        aria-invalid={error !== ""}
        spellCheck={false}
        value={name}
        onChange={(event) => {
          setName(event.target.value);
          setError("");
        }}
        onClick={(event) => event.stopPropagation()}
        onDoubleClick={(event) => event.stopPropagation()}
        onBlur={() => (name.trim() ? void save() : cancel())}
        onKeyDown={(event) => {
          event.stopPropagation();
          if (event.key === "Escape") cancel();
          else if (isCommitEnterKey(event)) void save();
          else return;
          event.preventDefault();
        }}
      />
      {error && (
        <span role="alert" className={styles.error}>
          {error}
        </span>
      )}
    </>
  );
}
