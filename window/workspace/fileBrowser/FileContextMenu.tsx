/*
 * Builds the menu for the node held in the store's `contextMenu`, and renders nothing while that
 * is null. Items for creating and renaming only set state in the store, after which a row of the
 * tree shows the name field. Requests to the operating system go through `attempt`, which logs a
 * failure and tells the user. Folders and files get different items at the top, and the project's
 * root has no items to rename or delete it.
 */
import type { OpenResult } from "../../../contract";
import { raise } from "../../bridge";
import { getHostErrorMessage, LogCategory, logger, useCurrentProjectPath } from "../../core";
import {
  fileSystemService,
  isBinaryOrMediaFile,
  openClickedFile,
  programFor,
  revealText,
  useFileBrowserStore,
} from "../../files";
import { useTranslation } from "../../i18n";
import { copyText, Menu, type MenuItem } from "../../kit";
import { useNotificationQueueStore } from "../../notices";

const showError = (text: string) => useNotificationQueueStore.getState().showTransientError(text);

/** Shows an error if the operating system couldn't do what was requested. */
async function attempt(action: Promise<OpenResult>, failure: string, told: string): Promise<void> {
  const { ok, error = "" } = await action;
  if (ok) return;
  // `failure` goes to the log with the raw error, while `told` is the translated text that the
  // user sees before the host's message.
  logger.error(LogCategory.FILE_BROWSER, `${failure} {}`, error);
  showError(`${told} ${getHostErrorMessage(error)}`);
}

export function FileContextMenu() {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  const menu = useFileBrowserStore((files) => files.contextMenu);
  // The hooks stand above this return because React needs the same hooks in the same order on each
  // render.
  if (!menu) return null;
  const { node, position } = menu;
  const { path, is_directory } = node;
  const cantOpen = t("common:studio.project.context.openFailed", { name: path });
  const { setContextMenu, startCreate, setEditingNode, deleteNode, findNodeByPath, directoryTree } =
    useFileBrowserStore.getState();

  const reveal: MenuItem = {
    id: "reveal",
    label: t(revealText),
    onSelect: () =>
      void attempt(
        fileSystemService.revealInFileManager(path),
        "Failed to reveal in file manager:",
        cantOpen,
      ),
  };
  // New entries are created inside the clicked folder. The project's root gets these items as
  // well.
  const ofFolder: MenuItem[] = [
    { id: "new-file", label: t("fileBrowser:create.newFile"), onSelect: () => startCreate(path, "file") },
    {
      id: "new-folder",
      label: t("fileBrowser:create.newFolder"),
      onSelect: () => startCreate(path, "folder"),
    },
    reveal,
    {
      id: "open-in-terminal",
      label: t("fileBrowser:contextMenu.openInTerminal"),
      onSelect: () => raise("open-terminal-at-path", { path }),
    },
  ];
  const openWithSystem: MenuItem = {
    id: "open",
    label: t("fileBrowser:contextMenu.openWithDefaultApp"),
    onSelect: () =>
      void attempt(fileSystemService.openWithDefaultApp(path), "Failed to open with default app:", cantOpen),
  };
  const editText: MenuItem = {
    id: "edit",
    label: t("common:buttons.edit"),
    onSelect: () => void openClickedFile(path, { wantsText: true }),
  };
  // A click on a web page or a table shows it elsewhere, although the editor can open its text.
  const hasHiddenText = programFor(path) !== "editor" && programFor(path, { wantsText: true }) === "editor";
  // The conditions are independent, so a file can have both extra items, one or none. The item
  // that reveals it is there in each case.
  const ofFile = [
    ...(hasHiddenText ? [editText] : []),
    ...(isBinaryOrMediaFile(path) ? [openWithSystem] : []),
    reveal,
  ];
  const ofEntry: MenuItem[] = [
    {
      id: "rename",
      label: t("fileBrowser:actions.rename"),
      onSelect: () => setEditingNode(findNodeByPath(path, directoryTree)),
    },
    {
      id: "delete",
      label: t("fileBrowser:actions.delete"),
      tone: "danger",
      separatorBefore: true,
      onSelect: async () => {
        await deleteNode(path);
        // The state is read again after the deletion, because `directoryTree` from above is the
        // tree as it was when the menu was rendered. Whether the entry is still listed decides
        // between the error and the success message, since the result of `deleteNode` isn't used.
        const { findNodeByPath, directoryTree: left } = useFileBrowserStore.getState();
        if (findNodeByPath(path, left)) showError(`${t("fileBrowser:delete.failed")}: ${node.name}`);
        else
          useNotificationQueueStore
            .getState()
            .showTransientToast(t("fileBrowser:delete.inTrash", { name: node.name }), "success");
      },
    },
  ];

  return (
    <Menu
      ariaLabel={node.name}
      anchorRect={new DOMRect(position.x, position.y, 0, 0)}
      align="start"
      onClose={() => setContextMenu(null)}
      items={[
        ...(is_directory ? ofFolder : ofFile),
        {
          id: "copy",
          label: t("common:buttons.copy"),
          separatorBefore: true,
          // The period in the last argument ends the sentence, as `attempt` puts the host's
          // message right after it.
          onSelect: () =>
            void attempt(
              fileSystemService.copyFileToClipboard(path),
              "Failed to copy to clipboard:",
              `${t("common:messages.copyFailed")}.`,
            ),
        },
        {
          id: "copy-path",
          label: t("fileBrowser:contextMenu.copyPath"),
          onSelect: () => void copyText(path),
        },
        ...(path === projectPath ? [] : ofEntry),
      ]}
    />
  );
}
