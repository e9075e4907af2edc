import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { type ChatModelConfig, isLocalEndpoint, type ModelPreset } from "../../contract";
import type { ChatFolder } from "./chatFolder";

/**
 * Whether the helper model may read a chat, for example to write a commit message. If the chat's own model runs on this
 * machine, the chat mustn't leave the machine.
 */
export const mayReadChat = async (helper: ModelPreset, chat: ChatFolder): Promise<boolean> =>
  isLocalEndpoint(helper.apiEndpoint) || !(await isLocalChat(chat));

export async function isLocalChat(chat: ChatFolder): Promise<boolean> {
  const config: ChatModelConfig | null = await readFile(
    join(chat.path, "records", "model-config.json"),
    "utf8",
  )
    .then(JSON.parse)
    .catch(() => null);
  return config?.isLocal === true;
}
