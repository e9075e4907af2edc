import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { replaceFile } from "../../storage/replaceFile";
import { writeLauncher } from "../commands/writeLauncher";

const DOCUMENTATION = `# Searching past conversations from a shell

"$VANTRE_SEARCH_HISTORY" --chat ID                 reads one chat in full
"$VANTRE_SEARCH_HISTORY" --chat ID --query "TEXT"  finds what was said with these words in it
"$VANTRE_SEARCH_HISTORY" --query "TEXT"            finds it in this project's chats
    --scope vantre    looks into the chats of all projects
    --scope all       looks into agents' chats too
`;

/**
 * Installs a command with which an agent can search past conversations from its shell. Returns two environment
 * variables for that shell: the path of the command, and the path of its documentation.
 */
export async function historyCommand(dataDir: string): Promise<Record<string, string>> {
  const folder = join(dataDir, "bin");
  const command = join(folder, "search-history");
  const documentation = join(folder, "search-history.md");
  const program = fileURLToPath(new URL("./searchHistoryCommand.js", import.meta.url));
  await writeLauncher(command, [program, "--data-dir", dataDir]);
  await replaceFile(documentation, DOCUMENTATION);
  return { VANTRE_SEARCH_HISTORY: command, VANTRE_SEARCH_HISTORY_DOC: documentation };
}
