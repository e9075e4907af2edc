/*
 * Merges three groups of chat storage functions into one shared object.
 */
import { createMessageWrites } from "./messageWrites";
import { modelConfigs } from "./modelConfigs";
import { sideRecords } from "./sideRecords";

export const chatPersistence = { ...createMessageWrites(), ...sideRecords, ...modelConfigs };
