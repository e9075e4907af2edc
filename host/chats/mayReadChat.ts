import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { type ChatModelConfig, isLocalEndpoint, type ModelPreset } from "../../contract";
import { patiently } from "../storage/patiently";
import type { ChatFolder } from "./chatFolder";

/**
 * Whether `helper`, the model for small tasks, may read a chat. If the chat's own model runs on this machine, the chat
 * mustn't be sent to a model elsewhere.
 */
export const mayReadChat = async (helper: ModelPreset, chat: ChatFolder): Promise<boolean> =>
  isLocalEndpoint(helper.apiEndpoint) || !(await isLocalChat(chat));

/** Whether the model `reader` may read a chat that is running on the model `main`. The rule is the same as above. */
export const mayReadTurnsOf = (main: ModelPreset, reader: Pick<ModelPreset, "apiEndpoint">): boolean =>
  isLocalEndpoint(reader.apiEndpoint) || !isLocalEndpoint(main.apiEndpoint);

export async function isLocalChat(chat: ChatFolder): Promise<boolean> {
  const path = join(chat.path, "records", "model-config.json");
  const config: ChatModelConfig | null = await patiently(() => readFile(path, "utf8"))
    .then(JSON.parse)
    .catch(() => null);
  return config?.isLocal === true;
}
