import type { ResponseContentItem, ToolEventContent, ToolPayload } from "../../../contract";
import type { LoopEvent } from "../loop/events";

/** An agent's work, in the form in which chats store their replies. */
export class Transcript {
  readonly segments: ResponseContentItem[] = [];
  private readonly tools = new Map<string, ToolEventContent>();
  private thinkingSince = 0;
  /** The next text continues the last one, even if thoughts come between. */
  private isWithinText = false;

  take({ delta, toolCallStart, toolCall, toolResult, toolCallDiscard, textGoesOn }: LoopEvent): void {
    if (textGoesOn) this.isWithinText = true;
    if (delta?.type === "content") this.addText(delta.text);
    if (delta?.type === "reasoning") this.addReasoning(delta.text);
    if (toolCallStart) this.addTool("start", toolCallStart);
    if (toolCall) this.addTool("call", toolCall);
    if (toolResult) this.addTool("result", { ...toolResult, result: toolResult });
    for (const id of toolCallDiscard?.toolCallIds ?? []) {
      const content = this.tools.get(id);
      const at = this.segments.findIndex((segment) => segment.content === content);
      if (at >= 0) this.segments.splice(at, 1);
    }
  }

  private addText(text: string): void {
    const last = this.isWithinText
      ? this.segments.findLast(({ type }) => type !== "reasoning_block")
      : this.segments.at(-1);
    this.isWithinText = false;
    this.endReasoning();
    if (last?.type === "raw_text") last.content += text;
    else if (text) this.segments.push({ type: "raw_text", content: text });
  }

  private addReasoning(text: string): void {
    const last = this.segments.at(-1);
    if (last?.type === "reasoning_block" && last.content.isStreaming) {
      last.content.reasoningText[0].body += text;
      return;
    }
    this.thinkingSince = Date.now();
    this.segments.push({
      type: "reasoning_block",
      content: { reasoningText: [{ body: text }], reasoningTime: 0, isStreaming: true },
    });
  }

  endReasoning(): void {
    const last = this.segments.at(-1);
    if (last?.type !== "reasoning_block" || !last.content.isStreaming) return;
    last.content.isStreaming = false;
    last.content.reasoningTime = Math.round((Date.now() - this.thinkingSince) / 1000);
  }

  private addTool(eventType: ToolEventContent["eventType"], payload: ToolPayload): void {
    this.endReasoning();
    const id = payload.toolCallId ?? "";
    const known = this.tools.get(id);
    if (known) {
      known.eventType = eventType;
      known.payload = { ...known.payload, ...payload };
      return;
    }
    const content: ToolEventContent = {
      eventType,
      toolName: payload.name ?? "unknown",
      toolCallId: id,
      payload,
      timestamp: new Date(),
    };
    this.tools.set(id, content);
    this.segments.push({ type: "tool_event", content });
  }
}
