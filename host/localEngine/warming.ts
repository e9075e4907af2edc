import { hostText, type LocalPrewarmState, type ModelPreset, type WarmPrompt } from "../../contract";
import { forModel, notesOn, withNotes } from "../agent/loop/runToolLoop";
import { agentModelsOf } from "../agent/tasks/agentModels";
import type { ToolTable } from "../agent/tools/toolTable";
import type { Chats } from "../chats/chats";
import type { CallModel } from "../models/modelCall";
import type { KnownProjects } from "../storage/knownProjects";

interface WarmingServices {
  tools: ToolTable;
  chats: Chats;
  known: Pick<KnownProjects, "at">;
  callModel: CallModel;
  /** whether a chat is working with the engine's model */
  isWorking(): boolean;
  onChange(state: LocalPrewarmState): void;
}

type Served = Pick<ModelPreset, "model" | "apiEndpoint">;

/**
 * For this long after a chat's request, the engine gets no prompt in advance (see `createWarming`). Reading
 * another prompt would push the chat out of the engine's cache, and the engine would have to read the whole
 * chat again.
 */
const IN_USE_MS = 60_000;

/**
 * A model that runs on this machine takes a while to read a chat's system prompt and tools. So the engine, which runs
 * the model, gets them before the user sends the first message, and can then answer it sooner. This only works if the
 * request here begins exactly like the chat's own request.
 */
export function createWarming({ tools, chats, known, callModel, isWorking, onChange }: WarmingServices) {
  let state: LocalPrewarmState = { status: "idle" };
  let warmPrompt: WarmPrompt | undefined;
  let served: Served | undefined;
  let underWay = new AbortController();
  let inUseUntil = 0;

  function tell(next: LocalPrewarmState): LocalPrewarmState {
    state = next;
    onChange(state);
    return state;
  }

  async function send({ prompt, projectPath, toolInputs }: WarmPrompt, to: Served, signal: AbortSignal) {
    // The prompt always goes to the local engine, even if the preset that Vantre's window has sent names another
    // server.
    const preset = { provider: "Local", ...toolInputs?.modelPreset, ...to } as ModelPreset;
    const offered = await tools.offer({
      project: projectPath ? known.at(projectPath) : undefined,
      mode: () => chats.newChatMode(),
      preset,
      models: toolInputs && agentModelsOf(toolInputs),
      options: { disableDAGTools: toolInputs?.disableDAGTools, skillSearch: toolInputs?.skillSearch },
      signal,
    });
    const parts = callModel({
      preset,
      messages: withNotes(
        [
          { role: "system", content: prompt },
          { role: "user", content: "Hello" },
        ],
        notesOn(offered),
      ),
      tools: offered.map(forModel),
      maxOutputTokens: 1,
      signal,
    });
    let promptTokens: number | undefined;
    for await (const part of parts) if (part.type === "finish") promptTokens = part.usage.inputTokens;
    return promptTokens;
  }

  async function warm(): Promise<LocalPrewarmState> {
    underWay.abort();
    if (!served) return state.status === "idle" ? state : tell({ status: "idle" });
    if (!warmPrompt) return tell({ status: "skipped" });
    underWay = new AbortController();
    const { signal } = underWay;
    const start = performance.now();
    tell({ status: "warming" });
    const outcome = await send(warmPrompt, served, signal).then<LocalPrewarmState, LocalPrewarmState>(
      (promptTokens) => ({
        status: "warm",
        tier: "local",
        promptTokens,
        durationMs: performance.now() - start,
      }),
      ({ message }) => ({ status: "failed", error: hostText("modelNotWarmed", { reason: message }) }),
    );
    return signal.aborted ? state : tell(outcome);
  }

  return {
    state: () => state,
    warm,
    setPrompt(next: WarmPrompt): void {
      warmPrompt = next;
      if (!isWorking() && Date.now() >= inUseUntil) void warm();
    },
    setServed(next: Served | undefined): void {
      served = next;
      inUseUntil = 0;
      void warm();
    },
    /**
     * A window calls this before it sends a chat's request to the local model. It stops the reading in advance, so that
     * the chat needn't wait.
     */
    giveWay(): void {
      inUseUntil = Date.now() + IN_USE_MS;
      underWay.abort();
      if (state.status === "warming") tell({ status: "idle" });
    },
  };
}
