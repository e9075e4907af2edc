import type { ResponseContentItem, ToolEventContent, ToolPayload } from "../../../contract";
import type { LoopEvent } from "../loop/events";

const withoutEnd = (text: string, end: string) => (text.endsWith(end) ? text.slice(0, -end.length) : text);

/**
 * Records what an agent writes, thinks and does, in the form in which a chat stores a reply. So Vantre's window can
 * show an agent's work like a reply.
 */
export class Transcript {
  readonly segments: ResponseContentItem[] = [];
  private readonly tools = new Map<string, ToolEventContent>();
  private thinkingSince = 0;
  /** The text to which the model's next words are added. If it isn't set, they begin a new text. */
  private text?: { content: string };
  /** Whether the model was cut off in the middle of `text`, so that it continues this text in its next answer. */
  private isCutOff = false;

  take(event: LoopEvent): void {
    const { delta, toolCallStart, toolCall, toolResult, toolCallDiscard, textGoesOn, textTakenBack } = event;
    if (textGoesOn !== undefined) this.goOn(textGoesOn);
    if (textTakenBack) this.takeBack(textTakenBack);
    if (delta?.type === "content") this.addText(delta.text);
    if (delta?.type === "reasoning") this.addReasoning(delta.text);
    if (toolCallStart) this.addTool("start", toolCallStart);
    if (toolCall) this.addTool("call", toolCall);
    if (toolResult) this.addTool("result", toolResult);
    for (const id of toolCallDiscard?.toolCallIds ?? []) {
      const content = this.tools.get(id);
      const at = this.segments.findIndex((segment) => segment.content === content);
      if (at >= 0) this.segments.splice(at, 1);
    }
  }

  private goOn(isSameText: boolean): void {
    const last = this.segments.findLast(({ type }) => type !== "reasoning_block");
    this.text = isSameText && last?.type === "raw_text" ? last : undefined;
    this.isCutOff = this.text !== undefined;
  }

  /**
   * The model has written a tool call as plain text by mistake. `end` is this text. It's removed from the end of what
   * the model last wrote or thought.
   */
  private takeBack(end: string): void {
    const last = this.segments.at(-1);
    if (last?.type === "raw_text") last.content = withoutEnd(last.content, end);
    if (last?.type === "reasoning_block") {
      const [thoughts] = last.content.reasoningText;
      thoughts.body = withoutEnd(thoughts.body, end);
    }
  }

  private addText(text: string): void {
    if (!text) return;
    this.endReasoning();
    this.isCutOff = false;
    if (this.text) {
      this.text.content += text;
      return;
    }
    const segment = { type: "raw_text" as const, content: text };
    this.text = segment;
    this.segments.push(segment);
  }

  private addReasoning(text: string): void {
    if (!this.isCutOff) this.text = undefined;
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
    this.text = undefined;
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
