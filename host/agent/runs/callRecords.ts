import { closeSync, constants, openSync, writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import type { RecordedCall, RecordedCalls } from "../../../contract";
import { withoutChangedLines } from "../../../contract/withoutChangedLines";
import type { Chats } from "../../chats/chats";
import type { Project } from "../../storage/knownProjects";
import type { LoopEvent } from "../loop/events";

/**
 * Records the tool calls that belong to the last reply of each chat.
 *
 * If a window of Vantre closes before it has stored this reply, the next window completes the reply from these records.
 */
export interface CallRecords {
  /**
   * Returns a function that records the calls among a reply's events. Without a `replyId`, they are added to the calls
   * of the last reply.
   */
  recorder(project: Project, chatId: string, replyId?: string): (event: LoopEvent) => void;
  read(project: Project, chatId: string): Promise<RecordedCalls>;
}

type Line = Pick<LoopEvent, "toolCall" | "toolDelta" | "toolResult"> & { replyId?: string; at: number };

/** The most characters recorded of a running call's output. */
const MOST_PRINTED = 65_536;
const { O_APPEND, O_CREAT, O_NOFOLLOW = 0, O_TRUNC, O_WRONLY } = constants;

export function createCallRecords(chats: Pick<Chats, "folder">, reportFailure = console.error): CallRecords {
  const pathOf = (project: Project, chatId: string) => chats.folder(project, chatId).calls;
  /** Maps a chat's id to the id of the reply whose calls are in the chat's file. */
  const replyIds = new Map<string, string>();

  /** Writes synchronously, so that the line is in the file before the call does anything. */
  function write(project: Project, chatId: string, line: Line): void {
    const isNewTurn = line.replyId !== undefined && replyIds.get(chatId) !== line.replyId;
    const flags = O_WRONLY | O_CREAT | O_NOFOLLOW | (isNewTurn ? O_TRUNC : O_APPEND);
    const file = openSync(pathOf(project, chatId), flags, 0o600);
    try {
      // The line break comes first, since a crash may have cut off the previous line.
      writeFileSync(file, `\n${JSON.stringify(line)}`);
    } finally {
      closeSync(file);
    }
    if (line.replyId) replyIds.set(chatId, line.replyId);
  }

  return {
    recorder(project, chatId, replyId) {
      let printed = 0;
      return ({ toolCall, toolDelta, toolResult }) => {
        if (toolCall) printed = 0;
        else if (!toolResult && (!toolDelta || printed > MOST_PRINTED)) return;
        printed += toolDelta?.delta?.payload.chunk.length ?? 0;
        try {
          const call = toolCall && withoutChangedLines(toolCall);
          write(project, chatId, { replyId, at: Date.now(), toolCall: call, toolDelta, toolResult });
        } catch (error) {
          reportFailure(error);
        }
      };
    },

    async read(project, chatId) {
      const text = await readFile(pathOf(project, chatId), "utf8").catch(() => "");
      const lines = text.split("\n").flatMap(parse);
      const calls = new Map<string | undefined, RecordedCall>();
      for (const { at, toolCall, toolDelta, toolResult } of lines) {
        if (toolCall) calls.set(toolCall.toolCallId, { call: toolCall, startedAt: at, printed: "" });
        const known = calls.get((toolDelta ?? toolResult)?.toolCallId);
        if (!known) continue;
        known.printed += toolDelta?.delta?.payload.chunk ?? "";
        if (toolResult) known.result = toolResult;
      }
      return { replyId: lines[0]?.replyId, calls: [...calls.values()] };
    },
  };
}

function parse(line: string): Line[] {
  try {
    return [JSON.parse(line) ?? {}];
  } catch {
    return [];
  }
}
