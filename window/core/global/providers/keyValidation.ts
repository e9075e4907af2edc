import { isRecord, type ModelProvider } from "../../../../contract";
import { canFetchModels, type KeyValidationStates } from "../../../catalogue";
import { getStoreApi } from "../../settings/host";
import { createWriteEchoRecorder } from "../sync/writeEchoes";

/** A verdict as the settings store keeps it. */
interface StoredKeyVerdict {
  valid: boolean;
  /** ISO time of the write */
  checkedAt: string;
  errorMessage?: string;
}

export const keyValidationEchoes = createWriteEchoRecorder();

/**
 * A provider that can be asked for its models is checked again anyway, so that its old failure, which may
 * have been an outage, doesn't stick.
 */
export function readStoredKeyValidation(
  stored: unknown,
  providers: readonly ModelProvider[],
): KeyValidationStates {
  const states: KeyValidationStates = {};
  for (const [id, verdict] of Object.entries(isRecord(stored) ? stored : {})) {
    if (!isRecord(verdict)) continue;
    const provider = providers.find((provider) => provider.id === id);
    const failed = provider && canFetchModels(provider) ? "idle" : "invalid";
    states[id] = {
      status: verdict.valid === true ? "valid" : failed,
      ...(typeof verdict.errorMessage === "string" ? { message: verdict.errorMessage } : {}),
    };
  }
  return states;
}

/** Stores what is settled: "valid" and "invalid". */
export function persistApiKeyValidationStatus(states: KeyValidationStates): void {
  const checkedAt = new Date().toISOString();
  const verdicts: Record<string, StoredKeyVerdict> = {};
  for (const [id, { status, message, severity }] of Object.entries(states)) {
    if (status !== "valid" && status !== "invalid") continue;
    const errorMessage = severity === "info" ? undefined : message;
    verdicts[id] = { valid: status === "valid", checkedAt, ...(errorMessage ? { errorMessage } : {}) };
  }
  keyValidationEchoes.record(verdicts);
  getStoreApi()
    ?.set("apiKeyValidationStatus", verdicts)
    .catch(() => {});
}
