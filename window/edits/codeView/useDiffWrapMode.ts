import { appStorage } from "../../core";

/** Whether long lines of code wrap. */
export const useDiffWrapMode = (): boolean => appStorage.getItem("diffWrapMode") === true;
