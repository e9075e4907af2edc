import { defaultCompletionReserve, isChatModel, isRecord, type LocalModelsFound } from "../../../contract";
import { ownerOf } from "../../network/ownerOf";
import { askForJson } from "./askForJson";
import { readModelList } from "./readModelList";

/** The usual ports of Ollama, LM Studio, vLLM, LocalAI and llama.cpp. */
const USUAL_PORTS = [11434, 1234, 8000, 8080, 9931];
/** How long the servers have to answer. A computer that has just started needs some seconds. */
const ANSWER_MS = 5000;
const UNKNOWN_WINDOW = 8192;

/** The model server on this machine to which the user connected last. */
export interface KnownServer {
  port: number;
  /** the account under which the server ran when the user connected to it */
  owner?: number;
}

/**
 * Finds a model server on this machine that may be used without asking the user. This is either the server to which
 * they connected last, or one that runs under their account. The ports in `taken` aren't tried.
 */
export async function probeLocalModels(last?: KnownServer, taken: number[] = []): Promise<LocalModelsFound> {
  const ports = [...new Set([...(last ? [last.port] : []), ...USUAL_PORTS])].filter(
    (port) => !taken.includes(port),
  );
  // Only Linux tells which account runs a server. On other systems, only the server to which the user connected last is
  // found.
  const isUsers = async (port: number) => {
    const owner = await ownerOf(port);
    return (port === last?.port && owner === last.owner) || (owner ?? -1) === process.getuid?.();
  };
  const signal = AbortSignal.timeout(ANSWER_MS);
  const answers = ports.map(async (port) => ({
    port,
    models: (await isUsers(port)) ? await modelsAt(port, signal) : [],
  }));
  for await (const answer of answers) if (answer.models.length > 0) return answer;
  return { port: null, models: [] };
}

async function modelsAt(port: number, signal: AbortSignal): Promise<LocalModelsFound["models"]> {
  const listing = await askForJson({ url: `http://localhost:${port}/v1/models`, signal }).catch(
    () => undefined,
  );
  if (!isRecord(listing) || !Array.isArray(listing.data)) return [];
  return (readModelList(listing) ?? []).filter(isChatModel).map((model) => {
    const { max_tokens: maxTokens = UNKNOWN_WINDOW, max_completion_tokens: limit = 0 } = model;
    const isUsable = limit > 0 && limit < maxTokens;
    return {
      name: model.id,
      maxTokens,
      maxOutTokens: isUsable ? limit : (defaultCompletionReserve(maxTokens) ?? 1),
    };
  });
}
