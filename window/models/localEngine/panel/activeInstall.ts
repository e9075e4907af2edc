/*
 * Tells installs that are under way from those at rest.
 */
import type { LocalInstallProgress } from "../../../../contract";

export type ActiveInstall = LocalInstallProgress & {
  phase: Exclude<LocalInstallProgress["phase"], "idle" | "ready" | "failed">;
};

/**
 * Keep this list equal to the phases excluded above; the compiler doesn't compare them.
 */
export const isActiveInstall = (install: LocalInstallProgress): install is ActiveInstall =>
  !["idle", "ready", "failed"].includes(install.phase);
