import type { SyntheticEvent } from "react";
import { getCurrentTabStoreActions, useChatStore } from "../../chat";
import { slashBaseName } from "./fileMentionContext";
import { MentionPill } from "./MentionPill";
import { openPathFromPill } from "./openPathFromPill";

interface PathPillProps {
  path: string;
  /** told by a slash at the end unless given */
  isDirectory?: boolean;
}

const swallow = (event: SyntheticEvent) => event.stopPropagation();

/** A file or folder that opens on a double click. */
export function PathPill({ path, isDirectory = path.endsWith("/") }: PathPillProps) {
  const projectPath = useChatStore(({ currentPath }) => currentPath);
  if (!path) return null;
  const name = slashBaseName(path);
  return (
    <MentionPill
      label={name}
      variant={isDirectory ? "folder" : "file"}
      iconName={name}
      title={path}
      dataAttr="data-pathpill"
      onClick={swallow}
      onDoubleClick={(event) => {
        event.preventDefault();
        event.stopPropagation();
        void openPathFromPill(path, isDirectory, projectPath, getCurrentTabStoreActions()?.getState());
      }}
    />
  );
}
