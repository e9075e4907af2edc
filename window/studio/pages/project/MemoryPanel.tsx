/*
 * Lists the memories of a project and lets the user reword or forget each one. Both changes go
 * through change, which waits for the host and alters the shown list only after a yes, so the list
 * isn't loaded again. Rewording happens in a field in the row and is committed when that field
 * loses focus, while forgetting needs a second yes in a dialog.
 */
import { useEffect, useState } from "react";
import type { ProjectMemoryEntry } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import { Badge, Button, ConfirmModal, isCommitEnterKey, TextArea } from "../../../kit";
import page from "../pages.module.css";
import { Panel } from "./panelParts";
import styles from "./project.module.css";

export function MemoryPanel({ path }: { path: string }) {
  const { t } = useTranslation();
  // Undefined while loading. A failed load becomes an empty list.
  const [memories, setMemories] = useState<ProjectMemoryEntry[]>();
  // The file of the memory whose field is open, so at most one is edited at a time.
  const [editing, setEditing] = useState<string>();
  // The whole memory rather than its file, because the dialog needs the title too. The dialog is
  // open while this is set.
  const [forgetting, setForgetting] = useState<ProjectMemoryEntry>();
  // The file of the memory whose last change failed. Its row shows the failure in place of the
  // description until another change ends or the panel is mounted anew.
  const [failed, setFailed] = useState<string>();
  useEffect(() => void window.memoryAPI.list(path).then(setMemories, () => setMemories([])), [path]);

  // Applies a change that is already running. What the function "to" returns takes the memory's
  // place in the list: one entry replaces it and an empty array removes it.
  async function change(
    file: string,
    call: Promise<boolean>,
    to: (memory: ProjectMemoryEntry) => ProjectMemoryEntry[],
  ) {
    // A rejected call counts as a plain no.
    const isDone = await call.catch(() => false);
    setFailed(isDone ? undefined : file);
    // Works on the list as it is when the answer arrives, so two changes that overlap don't undo
    // each other.
    if (isDone)
      setMemories((list) => list?.flatMap((memory) => (memory.file === file ? to(memory) : memory)));
  }
  function reword({ file, description: before }: ProjectMemoryEntry, description: string) {
    // Closes the field before the host has answered. Until then the row shows the old description.
    setEditing(undefined);
    // An empty text means that nothing is to be changed, so a description can't be cleared here.
    // Escape relies on this to cancel.
    if (description && description !== before)
      void change(file, window.memoryAPI.edit(path, file, description), (memory) => [
        { ...memory, description },
      ]);
  }

  function forget({ file }: ProjectMemoryEntry) {
    // Closes the dialog at once, but the row stays until the host has confirmed.
    setForgetting(undefined);
    void change(file, window.memoryAPI.forget(path, file), () => []);
  }

  return (
    <Panel
      title={t("common:studio.project.memory.label")}
      note={
        !memories?.length &&
        t(memories ? "common:studio.project.memory.empty" : "common:studio.project.memory.loading")
      }
    >
      <div className={styles.memories}>
        {memories?.map((memory) => {
          // The file identifies a memory, as key and in every call. The title is only shown.
          const { file, title: name, description, orphaned } = memory;
          const label = t("common:studio.project.memory.editAria", { name });
          return (
            <div key={file}>
              <div className={page.row}>
                <span className={page.grow}>{name}</span>
                {orphaned && (
                  <Badge tone="warning" title={t("common:studio.project.memory.orphanedHelp")}>
                    {t("common:studio.project.memory.orphaned")}
                  </Badge>
                )}
                <button
                  type="button"
                  className={page.link}
                  aria-label={t("common:studio.project.memory.forgetAria", { name })}
                  onClick={() => setForgetting(memory)}
                >
                  {t("common:studio.project.memory.forget")}
                </button>
              </div>
              {editing === file ? (
                <TextArea
                  autoFocus
                  rows={2}
                  className={styles.field}
                  aria-label={label}
                  defaultValue={description}
                  onFocus={({ target }) => target.setSelectionRange(target.value.length, target.value.length)}
                  onBlur={(event) => reword(memory, event.target.value.trim())}
                  onKeyDown={(event) => {
                    // Emptying the field makes the blur below hand over an empty text, which
                    // reword ignores. This works because the field is uncontrolled and has only a
                    // default value.
                    if (event.key === "Escape") event.currentTarget.value = "";
                    else if (event.shiftKey || !isCommitEnterKey(event)) return;
                    // Keeps Enter from adding a line to the text before it's committed. With
                    // Shift, Enter is left alone and still adds one.
                    event.preventDefault();
                    // Doesn't call reword itself: the blur handler does, so keys and clicks
                    // elsewhere commit by one path and only once.
                    event.currentTarget.blur();
                  }}
                />
              ) : (
                <button
                  type="button"
                  className={`${page.link} ${failed === file ? page.failure : page.note}`}
                  title={t("common:studio.project.memory.edit")}
                  aria-label={label}
                  onClick={() => setEditing(file)}
                >
                  {failed === file
                    ? t("common:studio.project.memory.editFailed")
                    : description || t("common:studio.project.memory.noDescription")}
                </button>
              )}
            </div>
          );
        })}
      </div>
      {forgetting && (
        <ConfirmModal
          title={t("common:studio.project.memory.forgetTitle", { name: forgetting.title })}
          tone="danger"
          onCancel={() => setForgetting(undefined)}
          actions={
            <>
              <Button autoFocus onClick={() => setForgetting(undefined)}>
                {t("common:buttons.cancel")}
              </Button>
              <Button variant="danger" onClick={() => forget(forgetting)}>
                {t("common:studio.project.memory.forget")}
              </Button>
            </>
          }
        >
          {t("common:studio.project.memory.forgetBody")}
        </ConfirmModal>
      )}
    </Panel>
  );
}
