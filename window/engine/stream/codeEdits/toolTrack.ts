/*
 * Follows each tool call by its id and rewrites that call's block as events arrive. An
 * announcement, argument updates, live output and the result all go through the same lookup and
 * merge, so earlier data survives unless a later event replaces it.
 */
import type { ToolPayload } from "../../../../contract";
import type { StreamBlock, ToolBlock, ToolBlockData } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { toolCallIdOf } from "../../reply/toolCallIds";
import type { BlockList } from "./blockList";
import { appendLiveOutput } from "./liveOutput";

const isTool = (block: StreamBlock): block is ToolBlock => block.type === "tool";
const isAnnounced = (block: StreamBlock): boolean => isTool(block) && block.data.eventType === "start";

/** The tool calls among a reply's blocks. Each call has one block, from its announcement to its result. */
export class ToolTrack {
  constructor(
    private readonly blocks: BlockList,
    private readonly modelType: string | undefined,
  ) {}

  private find(id: string): ToolBlock | undefined {
    const isWanted = (block: StreamBlock): block is ToolBlock =>
      isTool(block) && toolCallIdOf(block.data) === id;
    // Searching from the end means that the newest block gets the update if an id occurs twice.
    return this.blocks.all.findLast(isWanted);
  }

  /**
   * The merge is shallow: a given payload replaces the whole old one, so callers must spread the
   * old payload into it.
   */
  private change(block: ToolBlock, data: ToolBlockData): void {
    this.blocks.replace(block, { ...block, data: { ...block.data, ...data } });
  }

  put(eventType: "start" | "call" | "result", toolCallId: string, payload: ToolPayload): void {
    const toolName = payload.name ?? payload.tool_name;
    // The name is left out when empty, because an undefined toolName would overwrite the one from
    // an earlier event.
    const data = { eventType, toolCallId, payload, timestamp: new Date(), ...(toolName && { toolName }) };
    const known = this.find(toolCallId);
    if (known) this.change(known, data);
    else this.blocks.add({ type: "tool", content: "", data: { ...data, modelType: this.modelType } });
  }

  /** An argument named like one of the payload's own fields, such as "name", doesn't replace that field. */
  setArgument(id: string, { argName, argValue }: ToolPayload): void {
    const block = this.find(id);
    if (block) {
      const given = { [String(argName)]: argValue };
      const { payload } = block.data;
      return this.change(block, { payload: { ...given, ...payload, args: { ...payload?.args, ...given } } });
    }
    logger.warn(
      LogCategory.CHAT,
      "[CodeEdits] arg_update dropped: no start block for toolCallId={} (arg={})",
      id,
      String(argName),
    );
  }

  addOutput(id: string, chunk: string): void {
    const block = this.find(id);
    // Output for an unknown call is dropped, as there is no block to hold it.
    if (!block) return;
    const { payload } = block.data;
    this.change(block, { payload: { ...payload, liveOutput: appendLiveOutput(payload?.liveOutput, chunk) } });
  }

  /**
   * Arguments and live output gathered so far stay unless the result has fields of the same name.
   * Without a known block, put adds one.
   */
  finish(id: string, result: ToolPayload): void {
    const { payload } = this.find(id)?.data ?? {};
    this.put("result", id, { ...payload, ...result, eventType: "result" });
  }

  /** Removes calls that were announced but never made: those with these ids, or all. */
  discard(ids?: readonly string[]): void {
    // Only blocks still at "start" can go, and argument updates leave them there. An empty list of
    // ids removes nothing, while undefined removes all announced calls.
    this.blocks.remove(
      (block) => isAnnounced(block) && (!ids || ids.includes(toolCallIdOf((block as ToolBlock).data) ?? "")),
    );
  }
}
