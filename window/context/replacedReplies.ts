import { type ChatMessage, isBashTool } from "../../contract";
import { chatStore, isAssistantMessage } from "../chat";
import { filesWrittenBy } from "./compaction/registry/mergeArtifactRegistry";
import { toRegistryPath } from "./compaction/registry/registryEntries";
import { callsOfReply } from "./prompt/history/toolEvents";

/** The message and all messages after it, on every path through the chat. */
function messagesFrom(chatId: string, messageId: string): ChatMessage[] {
  const { getMessage } = chatStore.getState();
  const ids = new Set([messageId]);
  for (const id of ids) for (const next of getMessage(chatId, id)?.children_id ?? []) ids.add(next);
  return [...ids].flatMap((id) => getMessage(chatId, id) ?? []);
}

const pathsIn = (messages: readonly ChatMessage[], projectRoot: string): string[] => {
  const files = messages.flatMap(filesWrittenBy);
  return [...new Set(files.map(({ path }) => toRegistryPath(path, projectRoot)))];
};

/**
 * The files written by replies that leave the chat when this message is answered again. The files keep their changes
 * unless the user reverts them.
 */
export function filesOfReplacedReplies(
  chatId: string,
  messageId: string,
  projectRoot: string,
  except: readonly ChatMessage[] = [],
): string[] {
  const replies = messagesFrom(chatId, messageId).filter(isAssistantMessage);
  return pathsIn(
    replies.filter((reply) => !except.includes(reply)),
    projectRoot,
  );
}

/** Whether commands ran for these messages, or agents that could run some. No reply lists the files that these wrote. */
const haveRunCommands = (messages: readonly ChatMessage[]): boolean =>
  messages
    .flatMap((message) => (isAssistantMessage(message) ? callsOfReply(message.messageData) : []))
    .some(({ toolName }) => isBashTool(toolName) || toolName === "SpawnAgent");

const quoted = (paths: readonly string[]): string[] => paths.map((path) => `\`${path}\``);

const remind = (files: readonly string[], describe: (files: string) => string): string =>
  files.length ? ["<system-reminder>", describe(files.join(", ")), "</system-reminder>"].join("\n") : "";

/** Tells the model which files the replaced replies wrote, since it doesn't see those replies. */
export const describeReplacedReplies = (paths: readonly string[]): string =>
  remind(
    quoted(paths),
    (names) =>
      `An earlier reply to this message was replaced, so you don't see it. It wrote to these files: ${names}. What the user hasn't taken back is still there: read them first, and don't do again what is done already.`,
  );

/** Tells the model where the user's own changes are that were taken back with those of a replaced reply. */
export const describeKeptVersions = (paths: readonly string[]): string =>
  remind(
    quoted(paths),
    (names) =>
      `The user had changed documents after the replaced reply. These were taken back whole, so they may lack what the user had written. It's in the versions from before: ${names}. Take over from there what is the user's, and not what the replaced reply did.`,
  );

/** Tells the model if the replaced replies have run commands, or had agents that could. */
export const describeReplacedCommands = (chatId: string, messageId: string): string =>
  haveRunCommands(messagesFrom(chatId, messageId))
    ? "<system-reminder>\nWhat else the commands of a replaced reply have done, such as installing packages, still counts. Files that they have deleted may be missing.\n</system-reminder>"
    : "";

const timeOf = ({ timestamp }: ChatMessage): number => new Date(timestamp).getTime();

/**
 * A message that was answered again has several replies, and the user can switch between them. The files stay as they
 * are then. So if another reply is newer than the last of the shown ones, this tells the model which files may differ
 * from what it knows.
 */
export function describeSwitchedReplies(
  chatId: string,
  shown: readonly ChatMessage[],
  projectRoot: string,
): string {
  const lastReply = shown.findLast(isAssistantMessage);
  if (!lastReply) return "";
  const isNewer = (message: ChatMessage) => timeOf(message) > timeOf(lastReply);
  const fork = shown
    .slice(0, -1)
    .find(({ children_id }, place) =>
      children_id.some((id) => id !== shown[place + 1].id && messagesFrom(chatId, id).some(isNewer)),
    );
  const messages = fork ? messagesFrom(chatId, fork.id) : [];
  const files = quoted(pathsIn(messages, projectRoot));
  if (haveRunCommands(messages)) files.push("all that commands or agents have written to, also yours");
  return remind(
    files,
    (names) =>
      `The user has come back to your last reply from another one, which you don't see. Meanwhile these files may have changed: ${names}. Read them again before you rely on them.`,
  );
}
