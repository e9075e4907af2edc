import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import type { ContentBlock } from "../../../contract";
import { createPause } from "../../async/createPause";
import { ModelCallError, type ModelMessage, type ModelPart } from "../../models/modelCall";
import { fitHistory, withoutWords } from "./history";
import { createListener } from "./listener";
import { createSpeaker } from "./speaker";
import type { ConversationOptions, ConversationTool } from "./types";

const MOST_ROUNDS = 8;
const OVERTAKEN_WORDS_MS = 2000;
/** Text is collected for this long before it's sent, since Vantre's window redraws for each event. */
const GATHER_MS = 50;
const OVERTAKEN = { ok: false, code: "overtaken", message: "The user went on before this had an outcome." };

type ToolCall = Extract<ModelPart, { type: "tool-call" }>;
type Utterance = ReturnType<Conversation["beginUtterance"]>;

/** A failure of the model. The window shows a text of its own for each `code`. */
class AnswerError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

/**
 * `signal` is aborted when the user says or types something new. Earlier words that aren't transcribed soon after that
 * are dropped: the empty text from this function takes their place.
 */
const overdue = async (signal: AbortSignal) => {
  if (!signal.aborted) await once(signal, "abort");
  return sleep(OVERTAKEN_WORDS_MS, "", { ref: false });
};

const refusesTools = (error: unknown) =>
  error instanceof ModelCallError &&
  [400, 404, 422, 500, 501].includes(error.details.status ?? 0) &&
  /tool|function.call/i.test(error.message);

/** A spoken or typed conversation with a model. New input from the user interrupts the present answer. */
export class Conversation {
  history: ModelMessage[];
  /** false after the model's server has refused a request with tools */
  hasTools = true;
  private readonly life = new AbortController();
  private readonly listener;
  private readonly waitingCalls = new Map<string, (output: unknown) => void>();
  private current?: AbortController;
  private queue: Promise<void> = Promise.resolve();
  private notes: { note: string; speak: boolean }[] = [];
  private sayings: string[] = [];
  private wasSpoken = false;

  constructor(private readonly options: ConversationOptions) {
    this.history = options.history ?? [];
    this.listener = createListener(options.speech, this.life.signal);
  }

  appendAudio(audio: string): void {
    if (this.listener.append(audio)) this.commit();
  }

  speculate = (): void => this.listener.speculate(this.options.tell.partial);
  cancelSpeculation = (): void => this.listener.dropGuess();
  /** Called when the microphone is switched on again. Audio from before isn't part of what the user says next. */
  wakeUp = (): void => this.listener.clear();
  cancel = (): void => this.current?.abort();

  /** Ends the user's turn. What they said is transcribed and answered. */
  commit(): void {
    const { tell } = this.options;
    const words = this.listener.take().catch((error: Error) => error);
    this.begin(async (signal) => {
      tell.phase?.("transcribing");
      const text = await Promise.race([words, overdue(signal)]);
      if (text instanceof Error) tell.error(text.message, "speech-failed");
      else if (text) return this.hear(text, true, signal);
      else if (signal.aborted) return tell.cancelled?.();
      else tell.heardNothing?.();
      this.giveTurnToUser();
    });
  }

  submitText(text: string): void {
    this.listener.clear();
    this.begin((signal) => this.hear(text, false, signal));
  }

  /** Tells the model of an event. With `speak`, the model comments on the event after the present answer. */
  note(note: string, speak: boolean): void {
    this.notes.push({ note, speak });
    this.takeUpNews();
  }

  /** Says exactly this text, without asking the model, as soon as no other answer is running. */
  say(text: string): void {
    this.sayings.push(text);
    this.takeUpNews();
  }

  /** Gives a waiting tool call its result. Returns false if the call isn't waiting any more. */
  settleCall(callId: string, output: unknown): boolean {
    const settle = this.waitingCalls.get(callId);
    settle?.(output);
    return settle !== undefined;
  }

  /** Called when the user has deleted facts about themselves. Removes the words of these facts from the history. */
  strike(words: string[]): void {
    const strike = () => {
      this.history = this.history.map((message) => withoutWords(message, words));
    };
    strike();
    // The present answer may contain these words too, so they are removed again after it.
    this.queue = this.queue.then(strike);
  }

  forget(): void {
    this.notes = [];
    this.sayings = [];
    this.begin(async () => {
      this.history = [];
      this.giveTurnToUser();
    });
  }

  whenEnded(listener: () => void): void {
    if (this.life.signal.aborted) listener();
    else this.life.signal.addEventListener("abort", listener);
  }

  end(): void {
    this.life.abort();
    this.cancel();
  }

  private begin(work: (signal: AbortSignal) => Promise<void>): void {
    this.cancel();
    const mine = new AbortController();
    this.current = mine;
    this.queue = this.queue.then(async () => {
      if (this.life.signal.aborted) return;
      await work(mine.signal).catch((error: Error) => {
        this.options.tell.error(error.message, "failed");
        this.giveTurnToUser();
      });
      if (this.current === mine) this.current = undefined;
      // If the user has interrupted the answer, the notes wait for the user's next words.
      if (!mine.signal.aborted) this.takeUpNews();
    });
  }

  private takeUpNews(): void {
    if (this.current) return;
    const saying = this.sayings.shift();
    if (saying !== undefined) this.begin((signal) => this.utter(saying, signal));
    else if (this.notes.some(({ speak }) => speak))
      this.begin((signal) => {
        this.takeNotes();
        return this.answer(signal);
      });
  }

  private async utter(text: string, signal: AbortSignal): Promise<void> {
    const utterance = this.beginUtterance(signal);
    utterance.write(text);
    this.history.push({ role: "assistant", content: text });
    await utterance.finish();
    if (signal.aborted) this.options.tell.cancelled?.();
    else this.giveTurnToUser();
  }

  private takeNotes(): void {
    for (const { note } of this.notes.splice(0)) this.history.push({ role: "user", content: note });
  }

  private giveTurnToUser(): void {
    this.options.tell.done();
    this.options.tell.phase?.("ready");
  }

  private async hear(text: string, wasSpoken: boolean, signal: AbortSignal): Promise<void> {
    this.wasSpoken = wasSpoken;
    this.takeNotes();
    this.history.push({ role: "user", content: text });
    this.options.tell.heard(text);
    if (await this.options.takeWords?.(text)) return this.giveTurnToUser();
    await this.answer(signal);
  }

  private beginUtterance(signal: AbortSignal) {
    const { tell, speech } = this.options;
    const responseId = randomUUID();
    const voice = speech.status().canSpeak ? this.options.voice(this.wasSpoken) : undefined;
    let isHeard = false;
    const speaker = createSpeaker(
      (sentence) => speech.synthesise(sentence, voice, signal),
      (audio) => {
        if (!isHeard) tell.phase?.("speaking");
        isHeard = true;
        tell.audio(audio, responseId);
      },
      signal,
    );
    let gathered = "";
    let timer: NodeJS.Timeout | undefined;
    function send(): void {
      clearTimeout(timer);
      timer = undefined;
      if (!gathered || signal.aborted) return;
      tell.delta(gathered, responseId);
      if (voice) speaker.write(gathered);
      gathered = "";
    }
    return {
      hasText: false,
      write(delta: string): void {
        this.hasText = true;
        gathered += delta;
        timer ??= setTimeout(send, GATHER_MS);
      },
      async finish(): Promise<void> {
        send();
        const failure = await speaker.finish();
        if (failure && !signal.aborted) tell.error(failure.message, "speech-failed");
      },
    };
  }

  private async answer(signal: AbortSignal): Promise<void> {
    const { tell, afterAnswer } = this.options;
    let utterance = this.beginUtterance(signal);
    let failure: Error | undefined;
    try {
      for (let round = 1; !signal.aborted; round++) {
        if (!utterance.hasText) tell.phase?.("thinking");
        const tools = this.hasTools ? this.options.tools() : [];
        const calls = await this.askModel(tools, utterance, signal).catch((error) => {
          if (tools.length === 0 || !refusesTools(error)) throw error;
          this.hasTools = false;
          return this.askModel([], utterance, signal);
        });
        if (calls.length === 0) {
          if (round === 1 && !utterance.hasText)
            throw new AnswerError("no-answer", "The model gave no answer.");
          break;
        }
        const results: ContentBlock[] = [];
        let isLast = false;
        for (const call of calls) {
          const tool = tools.find(({ name }) => name === call.name);
          if (tool?.waitsForUser) {
            await utterance.finish();
            if (!signal.aborted) this.giveTurnToUser();
            utterance = this.beginUtterance(signal);
          }
          const content = JSON.stringify((await this.runCall(tool, call, signal)) ?? { ok: true });
          results.push({ type: "tool_result", tool_use_id: call.id, content });
          isLast ||= tool?.isLast === true && utterance.hasText;
        }
        this.history.push({ role: "user", content: results });
        if (isLast) break;
        if (round === MOST_ROUNDS)
          throw new AnswerError("too-many-rounds", "The model kept calling tools, and was stopped.");
      }
    } catch (error) {
      failure = error as Error;
    }
    await utterance.finish();
    if (signal.aborted) tell.cancelled?.();
    else {
      if (failure)
        tell.error(failure.message, failure instanceof AnswerError ? failure.code : "model-failed");
      this.giveTurnToUser();
    }
    afterAnswer?.(signal.aborted ? "cancelled" : failure ? "failed" : "answered");
  }

  private async askModel(offered: ConversationTool[], utterance: Utterance, signal: AbortSignal) {
    const { callModel, preset, prompt } = this.options;
    const tools = offered.map(({ name, description, parameters }) => ({ name, description, parameters }));
    const system = prompt(this.hasTools);
    const messages: ModelMessage[] = [
      { role: "system", content: system },
      ...fitHistory(this.history, preset, system.length + JSON.stringify(tools).length),
    ];
    let text = "";
    const asked: ToolCall[] = [];
    let calls: ToolCall[] = [];
    let providerState: unknown;
    const pause = createPause();
    try {
      for await (const part of callModel({ preset, messages, tools, signal })) {
        // Lets other work run. Otherwise, the first sentence of a fast answer would be spoken late.
        await pause();
        if (signal.aborted) break;
        if (part.type === "text") {
          const words = text ? part.text : part.text.trimStart();
          if (words) utterance.write(!text && utterance.hasText ? `\n\n${words}` : words);
          text += words;
        } else if (part.type === "tool-call") asked.push(part);
        // If an answer breaks off, its tool calls are neither run nor kept in the history.
        else if (part.type === "finish") [calls, providerState] = [asked, part.providerState];
      }
    } finally {
      const content: ContentBlock[] = text ? [{ type: "text", text }] : [];
      for (const { id, name, input } of calls)
        content.push({ type: "tool_use", id, name, input: input ?? {} });
      if (content.length > 0) this.history.push({ role: "assistant", content, providerState });
    }
    return calls;
  }

  private async runCall(tool: ConversationTool | undefined, { name, input }: ToolCall, signal: AbortSignal) {
    if (signal.aborted) return OVERTAKEN;
    const askWindow = (send: (callId: string) => void) =>
      new Promise((resolve) => {
        // The model's own id isn't used, since some models use the same id twice.
        const callId = randomUUID();
        const settle = (output: unknown) => {
          this.waitingCalls.delete(callId);
          resolve(output);
        };
        this.waitingCalls.set(callId, settle);
        signal.addEventListener("abort", () => settle(OVERTAKEN));
        send(callId);
      });
    try {
      if (!tool) throw new Error(`There is no tool ${name}.`);
      if (!input) throw new Error("The arguments aren't valid JSON.");
      return await tool.run(input, { signal, askWindow });
    } catch (error) {
      return { ok: false, message: (error as Error).message };
    }
  }
}
