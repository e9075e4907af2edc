import { type ModelPreset, tellsOfNoTools } from "../../contract";
import { firstUse } from "../channels/firstUse";
import type { LocalTurns } from "../models/localTurns";
import { type CallModel, isModelGone } from "../models/modelCall";
import type { Project } from "../storage/knownProjects";
import type { AgentHooks } from "./agentHooks";
import { LoopFailure } from "./loop/loopFailure";
import type { LoopEnd, ToolLoop } from "./loop/runToolLoop";
import type { Consent } from "./permissions/consent";
import type { Errands } from "./tasks/errands";
import type { ToolTable } from "./tools/toolTable";

/**
 * Runs a tool loop: sends the messages to the model, runs the tools that the model calls, and repeats this with their
 * results until the model calls no more. Without an `actor`, the model gets no tools.
 */
export type RunLoop = (
  loop: Omit<ToolLoop, "callModel" | "consent" | "hooks" | "tools" | "warmUp"> & {
    /** the chat's own model, used if the provider no longer has the model in `preset`, or if that can't use tools */
    standIn?: ModelPreset | null;
    /** called when `standIn` takes over */
    onStandIn?(): void;
    /**
     * whether this is a small task, such as finding a chat's title; a local model server then answers the chats first
     */
    givesWay?: boolean;
    /**
     * the chat for which the loop runs; until the loop ends, its local model is only stopped with the user's consent
     */
    worksFor?: { chatId: string; project: Project };
  },
) => Promise<LoopEnd>;

/** A chat that is working, or for which an agent is working, and the model that is used for this. */
export interface Working {
  preset: ModelPreset;
  chatId: string;
  project: Project;
}

export function createRunLoop(shared: {
  callModel: CallModel;
  consent: Consent;
  hooks: AgentHooks;
  warmUp(): void;
  errands: Pick<Errands, "countRequest">;
  table(): ToolTable;
  working: Set<Working>;
  beginAt: LocalTurns["begin"];
}): RunLoop {
  const code = firstUse(() => import("./loop/runToolLoop"));
  const run: RunLoop = async (loop) =>
    (code.now ?? (await code())).runToolLoop({
      ...shared,
      callModel: (call) => shared.callModel({ ...call, givesWay: loop.givesWay }),
      ...loop,
      tools: async () => {
        const { actor, preset, signal, messages } = loop;
        // The loop asks for its tools before each request to the model, so the requests can be counted here.
        if (actor) shared.errands.countRequest(actor);
        return actor ? shared.table().offer({ ...actor, preset, signal, conversation: messages }) : [];
      },
    });
  const runNoted: RunLoop = async (loop) => {
    const { preset, worksFor } = loop;
    if (!worksFor) return run(loop);
    const working = { preset, ...worksFor };
    shared.working.add(working);
    const end = shared.beginAt(preset.apiEndpoint);
    return run(loop).finally(() => {
      shared.working.delete(working);
      end();
    });
  };
  return ({ standIn, onStandIn, ...loop }) =>
    runNoted(loop).catch((error) => {
      if (!standIn || !isModelUnfit(error)) throw error;
      onStandIn?.();
      return runNoted({ ...loop, preset: { ...standIn } });
    });
}

/** Whether the model is gone or can't use tools, and no request was answered yet. */
const isModelUnfit = (error: unknown): boolean =>
  error instanceof LoopFailure &&
  !error.usage.prompt_tokens &&
  (isModelGone((error.cause as Error).cause) || tellsOfNoTools(error.message));
