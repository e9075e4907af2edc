/*
 * Asks a model for up to three prompts that the user could send next in a project.
 * `writeSuggestions` makes one call without tools. Its user message comes from `describe`, which
 * gathers file names, the start of the readme and the last request of some recent chats. The
 * answer is collected as a whole and then goes to `readSuggestions`, which throws if nothing
 * usable is left, so a caller gets at least one suggestion or an error.
 */
import { readdir, readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import type {
  ChatMessage,
  ModelPreset,
  PromptSuggestion,
  SuggestionContext,
  UserMessageData,
} from "../../../contract";
import type { Chats } from "../../chats/chats";
import { mayReadChat } from "../../chats/mayReadChat";
import { staysInside } from "../../disk/followLinks";
import { shortAnswerLimit } from "../../models/callOptions";
import type { CallModel } from "../../models/modelCall";
import type { Project } from "../../storage/knownProjects";

/**
 * The order here is also the order of the results. `TASK` spells out the same three names, so
 * change both together.
 */
export const KINDS = ["continuation", "project-state", "stretch"] as const;

interface SuggestionServices {
  chats: Chats;
  callModel: CallModel;
  preset: ModelPreset;
}

/**
 * Limits only the model call. The signal is created after `describe` has finished, because the
 * properties of the call's argument are evaluated in order.
 */
const WAIT_MS = 60_000;
const RECENT_CHATS = 5;
const README_CHARS = 2500;

const TASK = `You suggest what a developer could ask a coding agent next. Answer with a JSON list of three records and nothing else:
{"kind": "continuation", "emoji": "…", "title": "…", "prompt": "…"}: goes on with the work of the latest chats
{"kind": "project-state", …}: something that the project as it stands needs
{"kind": "stretch", …}: a worthwhile step that nobody has asked for yet
A title has at most five words. A prompt is one to three sentences, names real parts of the project, and can be sent as it is.`;

export async function writeSuggestions(
  project: Project,
  context: SuggestionContext,
  services: SuggestionServices,
): Promise<PromptSuggestion[]> {
  let answer = "";
  for await (const part of services.callModel({
    preset: services.preset,
    messages: [
      { role: "system", content: `${TASK}\nWrite in the language "${context.locale ?? "en"}".` },
      { role: "user", content: await describe(project, context, services) },
    ],
    tools: [],
    maxOutputTokens: shortAnswerLimit(services.preset),
    signal: AbortSignal.timeout(WAIT_MS),
  }))
    if (part.type === "text") answer += part.text;
  return readSuggestions(answer);
}

export function readSuggestions(answer: string): PromptSuggestion[] {
  // Cuts off whatever the model wrote around the list: `Sure: [{…}] Done` becomes `[{…}]`. Without
  // any brackets, this is `slice(-1, 0)`, an empty string, on which `JSON.parse` throws.
  const list: unknown = JSON.parse(answer.slice(answer.indexOf("["), answer.lastIndexOf("]") + 1));
  const usable = (Array.isArray(list) ? list : []).filter(
    (item): item is PromptSuggestion =>
      KINDS.includes(item?.kind) && typeof item.title === "string" && typeof item.prompt === "string",
  );
  // Takes the first usable item of each kind, and `?? []` lets a missing kind vanish. From
  // stretch, continuation, stretch, this makes continuation and the first stretch.
  const suggestions = KINDS.flatMap((kind) => usable.find((item) => item.kind === kind) ?? []).map(
    ({ kind, title, prompt, emoji }) => ({
      kind,
      title,
      prompt,
      emoji: typeof emoji === "string" ? emoji : "💡",
    }),
  );
  if (suggestions.length === 0) throw new Error("The model suggested nothing usable.");
  return suggestions;
}

async function describe(
  project: Project,
  context: SuggestionContext,
  { chats, preset }: SuggestionServices,
): Promise<string> {
  const files = await readdir(project.folder).catch(() => [] as string[]);
  const readme = files.find((file) => /^readme(\.\w+)?$/i.test(file));
  // In a cloned project, the readme could be a link that sends any of the user's files to the model.
  const isOwn = readme && (await staysInside(join(project.folder, readme), project.folder));
  const text = isOwn ? await readFile(join(project.folder, readme), "utf8").catch(() => "") : "";
  // The limit applies before the check of `mayReadChat`, so unreadable chats aren't replaced by
  // older ones: if two of five are refused, three remain.
  const latest = (await chats.records(project))
    .filter(({ sessionType }) => !sessionType)
    .slice(0, RECENT_CHATS);
  const mayRead = await Promise.all(latest.map(({ id }) => mayReadChat(preset, chats.folder(project, id))));
  const recent = latest.filter((_, index) => mayRead[index]);
  const talks = await Promise.all(
    recent.map(
      async ({ id, title }) => `- ${title}: ${lastRequest((await chats.history(project, id)).messages)}`,
    ),
  );
  return [
    `Project: ${basename(project.folder)}. ${context.projectDescription ?? ""}`,
    `Files: ${files
      .filter((file) => !file.startsWith("."))
      .slice(0, 60)
      .join(", ")}`,
    text && `README:\n${text.slice(0, README_CHARS)}`,
    talks.length ? `Latest chats, the newest first:\n${talks.join("\n")}` : "There are no chats yet.",
  ]
    .filter(Boolean)
    .join("\n\n");
}

/**
 * Searches from the end and skips hidden messages. Without a match, the result is an empty string.
 */
function lastRequest(messages: ChatMessage[]): string {
  const asked = messages.findLast(
    ({ isUser, messageData }) => isUser && !(messageData as UserMessageData).isHidden,
  );
  const variants = (asked?.messageData as UserMessageData | undefined)?.variants ?? {};
  return (variants.original?.text ?? "").slice(0, 300);
}
