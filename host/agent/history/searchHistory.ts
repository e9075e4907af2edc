import type { Chats } from "../../chats/chats";
import { isLocalChat } from "../../chats/mayReadChat";
import type { Project } from "../../storage/knownProjects";
import { chatText } from "./chatText";

export interface HistorySearch {
  chatId?: string;
  query?: string;
  /**
   * "current": this project's chats; "vantre": also the chats of other projects; "all": also the chats of
   * agents that were started by other chats
   */
  scope?: "current" | "vantre" | "all";
}

type SearchedChats = Pick<Chats, "folder" | "record" | "records" | "history">;

export interface HistoryPlaces {
  chats: SearchedChats;
  project: Project;
  /** the projects that were opened recently */
  projects: Project[];
  /**
   * The id of the chat whose agent searches, if any. The agent sees chats with a local model only if its own model is
   * local too.
   */
  reader?: string;
}

const MOST_CHATS = 200;
const MOST_HITS = 40;
const SHOWN_AROUND = 200;

/** Returns the text of a past chat, or the passages that contain the query's words. */
export async function searchHistory(
  { chatId, query = "", scope = "current" }: HistorySearch,
  { chats, project, projects, reader }: HistoryPlaces,
): Promise<string> {
  const readsAll = reader !== undefined && (await isLocalChat(chats.folder(project, reader)));
  const isKeptFromReader = async (place: Project, id: string): Promise<boolean> => {
    if (readsAll || id === reader) return false;
    const parent = (await chats.record(place, id))?.parentSessionId;
    const areLocal = [id, parent].flatMap((one) => (one ? isLocalChat(chats.folder(place, one)) : []));
    return (await Promise.all(areLocal)).includes(true);
  };
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  const places = scope === "current" && !chatId ? [project] : [...new Set([project, ...projects])];
  if (chatId) {
    const place = await findProject(chatId, places, chats);
    if (!place) return `There is no chat ${chatId}.`;
    if (await isKeptFromReader(place, chatId))
      return "What was said in this chat stays on this machine: its model runs here, and yours doesn't.";
    const text = chatText(await chats.history(place, chatId));
    if (!words.length) return text.join("\n\n") || "This chat is empty.";
    return text.flatMap((one) => extracts(one, words)).join("\n…\n") || "Nothing in this chat fits.";
  }
  if (!words.length) return "Give a query, a chat_id, or both.";
  const hits: string[] = [];
  for (const place of places) {
    const records = (await chats.records(place).catch(() => [])).slice(0, MOST_CHATS);
    for (const { id, title, sessionType, updatedAt } of records) {
      if (sessionType === "headless" && scope !== "all") continue;
      if (await isKeptFromReader(place, id)) continue;
      const found = chatText(await chats.history(place, id)).flatMap((one) => extracts(one, words));
      if (found.length)
        hits.push(
          `chat_id ${id} "${title}" (${place.folder}, ${new Date(updatedAt).toISOString().slice(0, 10)})\n${found.slice(0, 3).join("\n…\n")}`,
        );
      if (hits.length >= MOST_HITS) return hits.join("\n\n");
    }
  }
  return hits.join("\n\n") || "Nothing was found.";
}

async function findProject(
  chatId: string,
  places: Project[],
  chats: SearchedChats,
): Promise<Project | undefined> {
  for (const place of places) if (await chats.record(place, chatId).catch(() => null)) return place;
  return undefined;
}

/** The part of the text around these words. Empty unless the text contains all of them. */
function extracts(text: string, words: string[]): string[] {
  const searched = text.toLowerCase();
  const places = words.map((word) => searched.indexOf(word));
  if (places.includes(-1)) return [];
  const phrase = searched.indexOf(words.join(" "));
  const at = phrase < 0 ? Math.min(...places) : phrase;
  return [text.slice(Math.max(0, at - SHOWN_AROUND), at + words.join(" ").length + SHOWN_AROUND)];
}
