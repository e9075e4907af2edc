/*
 * Turns the command-line options into one call of `searchHistory`, with an `OpenChats` and the
 * recent projects from the settings as its sources, and prints the returned text on stdout. Damage
 * reports go to stderr through `console.error`, so they don't mix with that text.
 */
import { join } from "node:path";
import { parseArgs } from "node:util";
import { isRecord, PermissionMode } from "../../../contract";
import { OpenChats } from "../../chats/openChats";
import { projectIn } from "../../storage/knownProjects";
import { readRecordFile } from "../../storage/readRecordFile";
import { type HistorySearch, searchHistory } from "./searchHistory";

// This file is a program of its own. An agent runs it in its shell, as $VANTRE_SEARCH_HISTORY, to search earlier chats.
const { values } = parseArgs({
  options: {
    "data-dir": { type: "string", default: "" },
    chat: { type: "string" },
    query: { type: "string" },
    scope: { type: "string" },
  },
});
const chats = new OpenChats({
  profile: "default",
  newChatMode: () => PermissionMode.AskBeforeEdits,
  reportDamage: console.error,
});
const settings = await readRecordFile(join(values["data-dir"], "settings.json"), console.error);
/**
 * A missing or malformed list counts as no recent projects, and entries that fail `isRecord` are
 * dropped.
 */
const recent = Array.isArray(settings.recentProjects) ? settings.recentProjects.filter(isRecord) : [];
const text = await searchHistory(
  { chatId: values.chat, query: values.query, scope: values.scope as HistorySearch["scope"] },
  {
    chats,
    project: projectIn(process.env.VANTRE_PROJECT ?? process.cwd()),
    projects: recent.map(({ path }) => projectIn(String(path))),
  },
);
process.stdout.write(`${text}\n`);
