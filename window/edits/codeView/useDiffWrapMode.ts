/*
 * Reads the stored setting at each call; only a boolean `true` counts.
 */
import { appStorage } from "../../core";

export const useDiffWrapMode = (): boolean => appStorage.getItem("diffWrapMode") === true;
