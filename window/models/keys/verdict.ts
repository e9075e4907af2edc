import { isRecord } from "../../../contract";
import type { ApiKeyValidationState } from "../../catalogue";
import { getHostErrorMessage } from "../../core";
import { i18n } from "../../i18n";
import { failureText } from "../failureText";

/**
 * What the result or failure of a check means for a key. Only a refusal makes the key invalid. An outage keeps the
 * state from before, and a new key stays usable. A provider without a list of models gives no verdict.
 */
export function verdictOf(answer: unknown, before: ApiKeyValidationState): ApiKeyValidationState {
  const { ok, isRefused, unsupported, error, message }: Record<string, unknown> = isRecord(answer)
    ? answer
    : {};
  if (ok === true) return { status: "valid" };
  const detail = [error, message].find((text): text is string => typeof text === "string" && text !== "");
  if (isRefused === true)
    return {
      status: "invalid",
      message: getHostErrorMessage(detail) || i18n.t("settings:apiKeyValidation.validationFailed"),
    };
  if (unsupported === true)
    return {
      status: "idle",
      severity: "info",
      message: i18n.t("settings:models.provider.hint.modelListingUnsupported"),
      detail,
    };
  if (before.status === "invalid") return { ...before, isOutage: true };
  return {
    status: before.status === "valid" ? "valid" : "idle",
    severity: "info",
    message: i18n.t("settings:models.provider.hint.triedAgain", { reason: failureText(detail) }),
    detail,
    isOutage: true,
  };
}
