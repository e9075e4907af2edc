import { writtenPath } from "../disk/writtenPath";
import { openFile } from "../system/fileManager";
import { openWithSystem } from "../system/openWithSystem";

const LOCAL_FILE = "vantre-file://local";

/** Opens a web page, or a file that a chat links to, outside of Vantre. */
export function openExternal(address: string): Promise<void> {
  if (/^https?:\/\//i.test(address) && URL.canParse(address)) return openWithSystem(address);
  const path = address.slice(LOCAL_FILE.length);
  // Paths in a chat's links aren't percent-encoded, so the path is used as it stands.
  if (address.toLowerCase().startsWith(LOCAL_FILE) && path.startsWith("/"))
    return openFile(writtenPath("", path));
  throw new Error("Only web pages and local files can be opened outside of Vantre.");
}
