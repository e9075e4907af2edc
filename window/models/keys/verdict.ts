import { isRecord } from "../../../contract";
import type { ApiKeyValidationState } from "../../catalogue";
import { getHostErrorMessage } from "../../core";
import { i18n } from "../../i18n";
import { failureText } from "../failureText";

/**
 * What the answer to a check, or its failure, says of a key. Only a refusal makes it invalid. An outage leaves it as
 * it was before, and a new one usable; a provider without a list of models gives no verdict.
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
