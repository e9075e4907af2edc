import { createMessageWrites } from "./messageWrites";
import { modelConfigs } from "./modelConfigs";
import { sideRecords } from "./sideRecords";

/** Stores all data of this window's chats with the host. */
export const chatPersistence = { ...createMessageWrites(), ...sideRecords, ...modelConfigs };
