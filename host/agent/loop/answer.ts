import type { ContentBlock } from "../../../contract";
import type { ModelMessage, ModelPart, ModelUsage } from "../../models/modelCall";
import type { Emit } from "./events";
import { finishedArguments } from "./finishedArguments";

export interface AnswerCall {
  id: string;
  name: string;
  /** null when the model wrote broken arguments */
  input: Record<string, unknown> | null;
}

/** One answer of the model, as far as it has arrived. */
export class Answer {
  text = "";
  reasoning = "";
  calls: AnswerCall[] = [];
  /** why the model stopped, such as "length"; undefined if it's still writing or was interrupted */
  reason: string | undefined;
  explanation: string | undefined;
  usage: ModelUsage = {};
  hasBegun = false;
  private blocks: ContentBlock[] = [];
  /** what must be sent back to the provider with this answer, such as signed reasoning */
  private providerState: unknown;
  private readonly begun = new Map<string, (text: string) => void>();
  private lastBegun: string | undefined;
  /** a blank line before the next text, if the model has thought in between */
  private gap = "";

  constructor(private readonly emit: Emit) {}

  take(part: Exclude<ModelPart, { type: "protocol-found" }>): void {
    this.hasBegun = true;
    switch (part.type) {
      case "text": {
        if (part.text) {
          this.text += this.gap + part.text;
          this.gap = "";
        }
        const last = this.blocks.at(-1);
        if (last?.type === "text") last.text += part.text;
        else this.blocks.push({ type: "text", text: part.text });
        return this.emit({ delta: { type: "content", text: part.text } });
      }
      case "reasoning":
        this.reasoning += part.text;
        if (this.text && part.text) this.gap = "\n\n";
        return this.emit({ delta: { type: "reasoning", text: part.text } });
      case "tool-start":
        return this.begin(part.id, part.name);
      case "tool-arguments":
        return this.begun.get(part.id)?.(part.text);
      case "tool-call":
        if (!this.begun.has(part.id)) this.begin(part.id, part.name);
        this.begun.delete(part.id);
        this.calls.push({ id: part.id, name: part.name, input: part.input });
        this.blocks.push({ type: "tool_use", id: part.id, name: part.name, input: part.input ?? {} });
        return;
      case "finish":
        // Some gateways report that the answer ended with tool calls although it has none.
        this.reason = part.reason === "tool-calls" && !this.calls.length ? "stop" : part.reason;
        this.explanation = part.explanation;
        this.usage = part.usage;
        this.providerState = part.providerState;
    }
  }

  private begin(id: string, name: string): void {
    this.lastBegun = name;
    this.emit({ toolCallStart: { toolCallId: id, name } });
    this.begun.set(
      id,
      finishedArguments((argName, argValue) =>
        this.emit({ toolCallArgUpdate: { toolCallId: id, argName, argValue } }),
      ),
    );
  }

  /**
   * Removes what matches `end` from the text, or from the reasoning if there's no text. Returns whether anything
   * matched.
   */
  takeBack(end: RegExp): boolean {
    const words = this.text || this.reasoning;
    const [found] = end.exec(words) ?? [];
    if (!found) return false;
    const kept = words.slice(0, -found.length);
    const last = this.blocks.findLast(({ type }) => type === "text");
    if (!this.text) this.reasoning = kept;
    else if (last?.type === "text") {
      this.text = kept;
      last.text = last.text.slice(0, -found.length);
      if (!last.text) this.blocks = this.blocks.filter((block) => block !== last);
    }
    this.emit({ textTakenBack: found });
    return true;
  }

  /** Marks the answer as interrupted. Its text stays, but none of its calls is made. */
  breakOff(): void {
    this.reason = undefined;
    this.discardCalls(true);
  }

  /** Whether the user has already seen a part of the answer. */
  get isShown(): boolean {
    return this.text !== "" || this.reasoning !== "";
  }

  get isEmpty(): boolean {
    return !this.isShown && !this.calls.length;
  }

  discardCalls(finishedToo = false): void {
    const finished = finishedToo ? this.calls.map(({ id }) => id) : [];
    const toolCallIds = [...this.begun.keys(), ...finished];
    this.begun.clear();
    if (finishedToo) this.keepCalls([]);
    if (toolCallIds.length) this.emit({ toolCallDiscard: { toolCallIds } });
  }

  /** Drops a call that was cut off at the output limit, and returns its tool's name. */
  discardCutCall(): string | undefined {
    if (this.reason !== "length") return undefined;
    const last = this.calls.at(-1);
    // Some servers report the cut call as finished, but without its arguments.
    if (this.begun.size > 0) this.discardCalls();
    else if (last && !Object.keys(last.input ?? {}).length) {
      this.keepCalls(this.calls.slice(0, -1));
      this.emit({ toolCallDiscard: { toolCallIds: [last.id] } });
    } else return undefined;
    return this.lastBegun;
  }

  keepCalls(kept: AnswerCall[]): void {
    const ids = new Set(kept.map(({ id }) => id));
    this.calls = kept;
    this.blocks = this.blocks.filter((block) => block.type !== "tool_use" || ids.has(block.id));
  }

  message(): ModelMessage | null {
    if (!this.blocks.length) return null;
    return {
      role: "assistant",
      content: this.blocks,
      ...(this.reasoning ? { reasoning_content: this.reasoning } : {}),
      ...(this.providerState === undefined ? {} : { providerState: this.providerState }),
    };
  }
}
