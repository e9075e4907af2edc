import type { ModelPreset } from "../../../contract";
import { createNeeds } from "../../core";
import type { ChatRecord } from "../registry/types";

/** What storing a chat changes in the stores that are built on it. They connect themselves. */
interface StoresAbove {
  setSessionProject(chatId: string, projectPath: string): void;
  purgeSession(chatId: string): void;
  getMainModelPreset(chatId: string): ModelPreset | null;
  upsertChatRecord(projectPath: string, record: ChatRecord): void;
  saveTabLayout(): Promise<void>;
}

export const { needs: storesAbove, connect: connectStoresAbove } = createNeeds<StoresAbove>("chat storage");
