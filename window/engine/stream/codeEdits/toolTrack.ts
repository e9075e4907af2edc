import type { ToolPayload } from "../../../../contract";
import { payloadToolCallId, type StreamBlock, type ToolBlock, type ToolEvent } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { toolCallIdOf } from "../../content/toolCallIds";
import type { BlockList } from "./blockList";
import { appendLiveOutput } from "./liveOutput";

const isTool = (block: StreamBlock): block is ToolBlock => block.type === "tool";

/** The tool calls among the blocks of a reply: each from its announcement to its result. */
export class ToolTrack {
  constructor(
    private readonly blocks: BlockList,
    private readonly modelType: string | undefined,
  ) {}

  private find(id: string, isWanted: (block: ToolBlock) => boolean = () => true): ToolBlock | undefined {
    return this.blocks.all.filter(isTool).find((block) => toolCallIdOf(block.data) === id && isWanted(block));
  }

  private change(block: ToolBlock, eventType: ToolBlock["data"]["eventType"], payload: ToolPayload): void {
    this.blocks.replace(block, { ...block, data: { ...block.data, eventType, payload } });
  }

  add(eventType: "start" | "call" | "result", toolCallId: string, payload: ToolPayload): void {
    this.blocks.add({
      type: "tool",
      content: "",
      data: {
        eventType,
        toolName: payload.name ?? payload.tool_name,
        toolCallId,
        payload,
        timestamp: new Date(),
        modelType: this.modelType,
      },
    });
  }

  /** The model writes the call's arguments one after the other. */
  setArgument(id: string, { argName, argValue }: ToolPayload): void {
    const started = this.find(id, isStarted);
    if (started)
      return this.change(started, "start", { ...started.data.payload, [String(argName)]: argValue });
    logger.warn(
      LogCategory.CHAT,
      "[CodeEdits] arg_update dropped: no start block for toolCallId={} (arg={})",
      id,
      String(argName),
    );
  }

  addOutput(id: string, chunk: string): void {
    const block = this.find(id);
    if (!block) return;
    const liveOutput = appendLiveOutput(block.data.payload?.liveOutput, chunk);
    this.change(block, block.data.eventType, { ...block.data.payload, liveOutput });
  }

  finish(id: string, result: ToolPayload): void {
    const block = this.find(id, (candidate) => !isStarted(candidate)) ?? this.find(id);
    if (!block) return this.add("result", id, result);
    this.change(block, "result", { ...block.data.payload, ...result, eventType: "result", result });
    this.discard([id]);
  }

  /** Takes back calls that were announced and never made. */
  discard(ids: readonly string[]): void {
    this.blocks.remove(
      (block) => isTool(block) && isStarted(block) && ids.includes(toolCallIdOf(block.data) ?? ""),
    );
  }

  discardAll(): void {
    this.blocks.remove((block) => isTool(block) && isStarted(block));
  }
}

const isStarted = ({ data }: ToolBlock): boolean => data.eventType === "start";

export const toolCallIdOfEvent = ({ payload }: ToolEvent): string | undefined => payloadToolCallId(payload);
