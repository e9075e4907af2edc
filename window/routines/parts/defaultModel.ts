import type { ModelPreset } from "../../../contract";
import { getActiveMainPreset, useGlobalStore } from "../../core";

/** The model of routines that name none: the one that the user has chosen, also while it can't be had. */
export const defaultModel = (): ModelPreset | null =>
  useGlobalStore.getState().defaultMainModelPreset ?? getActiveMainPreset();
