import type { ModelPreset } from "../../../contract";
import { getActiveMainPreset, useGlobalStore } from "../../core";

/** The model of routines without their own: the user's default, even if it can't be used at the moment. */
export const defaultModel = (): ModelPreset | null =>
  useGlobalStore.getState().defaultMainModelPreset ?? getActiveMainPreset();
