/*
 * Keeps one request in state: the host's event sets it, and picking or cancelling answers it and
 * clears it.
 */
import { useEffect, useState } from "react";
import type { FileChoice } from "../../../contract";
import { lazyView } from "../../kit";

const FolderPicker = lazyView(async () => (await import("./FolderPicker")).FolderPicker);

/** Shows the picker when the host requests a folder or files from this window's user. */
export function FolderPickerHost() {
  const [request, setRequest] = useState<{ requestId: string; files?: FileChoice }>();

  useEffect(() => window.hostAPI?.folderPicker.onOpen(setRequest), []);

  if (!request) return null;
  const { requestId, files } = request;
  // A null path tells the host that the user cancelled. The `requestId` links the answer to its
  // request.
  const answer = (path: string | string[] | null) => {
    window.hostAPI.folderPicker.picked({ requestId, path });
    setRequest(undefined);
  };
  // The key gives a new request a fresh picker, without the typed path or chosen files of the
  // previous one.
  return <FolderPicker key={requestId} files={files} onPick={answer} onCancel={() => answer(null)} />;
}
