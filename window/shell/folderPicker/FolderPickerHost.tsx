import { useEffect, useState } from "react";
import { FolderPicker } from "./FolderPicker";

/** Shows the folder picker whenever the host asks this window's user for a folder. */
export function FolderPickerHost() {
  const [requestId, setRequestId] = useState<string>();

  useEffect(() => window.hostAPI?.folderPicker.onOpen((request) => setRequestId(request.requestId)), []);

  if (!requestId) return null;
  const answer = (path: string | null) => {
    window.hostAPI.folderPicker.picked({ requestId, path });
    setRequestId(undefined);
  };
  return <FolderPicker key={requestId} onPick={answer} onCancel={() => answer(null)} />;
}
