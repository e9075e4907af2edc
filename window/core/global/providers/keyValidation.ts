import { isRecord, type ModelProvider } from "../../../../contract";
import { type ApiKeyValidationState, canFetchModels, type KeyValidationStates } from "../../../catalogue";
import { getStoreApi } from "../../settings/host";

/** The stored result of checking an API key. */
interface StoredKeyVerdict {
  valid: boolean;
  /** when it was stored, as an ISO time */
  checkedAt: string;
  errorMessage?: string;
}

type Verdict = Pick<StoredKeyVerdict, "valid" | "errorMessage"> | null;

/** the stored results that this window knows, by provider id */
const known = new Map<string, Verdict>();

const isSame = (a: Verdict | undefined, b: Verdict | undefined): boolean =>
  (a?.valid ?? null) === (b?.valid ?? null) && (a?.errorMessage ?? "") === (b?.errorMessage ?? "");

/**
 * The states of keys whose stored result has changed. A refused key is "idle" if its provider can list its
 * models, since that checks the key again.
 */
export function readStoredKeyValidation(
  stored: unknown,
  providers: readonly ModelProvider[],
): KeyValidationStates {
  const verdicts = isRecord(stored) ? stored : {};
  const states: KeyValidationStates = {};
  for (const id of new Set([...known.keys(), ...Object.keys(verdicts)])) {
    const verdict = Object.hasOwn(verdicts, id) ? readVerdict(verdicts[id]) : null;
    if (isSame(verdict, known.get(id))) continue;
    known.set(id, verdict);
    const provider = providers.find((provider) => provider.id === id);
    const refused = provider && canFetchModels(provider) ? "idle" : "invalid";
    states[id] = verdict
      ? {
          status: verdict.valid ? "valid" : refused,
          ...(verdict.errorMessage ? { message: verdict.errorMessage } : {}),
        }
      : { status: "idle" };
  }
  return states;
}

const readVerdict = (stored: unknown): Verdict =>
  isRecord(stored)
    ? {
        valid: stored.valid === true,
        ...(typeof stored.errorMessage === "string" ? { errorMessage: stored.errorMessage } : {}),
      }
    : null;

/**
 * Stores the results that have changed. Running checks have none yet. Unchanged states are skipped too, since a
 * key that another window knows to be invalid may be "idle" here.
 */
export function persistApiKeyValidationStatus(
  states: KeyValidationStates,
  before: KeyValidationStates,
): void {
  const checkedAt = new Date().toISOString();
  const changed: Record<string, StoredKeyVerdict | null> = {};
  for (const id of new Set([...Object.keys(before), ...Object.keys(states)])) {
    if (states[id] === before[id] || states[id]?.status === "loading") continue;
    const verdict = verdictOf(states[id]);
    if (isSame(verdict, known.get(id))) continue;
    known.set(id, verdict);
    changed[id] = verdict && { ...verdict, checkedAt };
  }
  if (Object.keys(changed).length > 0)
    getStoreApi()
      ?.merge("apiKeyValidationStatus", changed)
      .catch(() => {});
}

function verdictOf(state: ApiKeyValidationState | undefined): Verdict {
  if (state?.status !== "valid" && state?.status !== "invalid") return null;
  const errorMessage = state.severity === "info" ? undefined : state.message;
  return { valid: state.status === "valid", ...(errorMessage ? { errorMessage } : {}) };
}
