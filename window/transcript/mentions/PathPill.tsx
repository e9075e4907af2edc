import { openClickedFile } from "../../files";
import { useChatId } from "../chatContext/chatId";
import { pathsFrom, useTextPlace } from "../links/textPlace";
import { slashBaseName } from "./fileMentionContext";
import { MentionPill } from "./MentionPill";

interface PathPillProps {
  path: string;
  /** by default, whether the path ends with a slash */
  isDirectory?: boolean;
  /** the full paths that the path may mean, if they are known */
  meant?: readonly string[];
}

/** A file or folder. A click opens it. */
export function PathPill({ path, isDirectory = path.endsWith("/"), meant }: PathPillProps) {
  const chatId = useChatId();
  const place = useTextPlace();
  if (!path) return null;
  const name = slashBaseName(path);
  return (
    <MentionPill
      label={name}
      variant={isDirectory ? "folder" : "file"}
      iconName={name}
      title={path}
      dataAttr="data-pathpill"
      onClick={(event) => {
        event.preventDefault();
        event.stopPropagation();
        void openClickedFile(meant ?? pathsFrom(place, path), { chatId, isFolder: isDirectory });
      }}
    />
  );
}
