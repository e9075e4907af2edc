/*
 * Chooses the texts for a build, a failure or a notice. Functions that return a TextKey leave the
 * translation to the caller, who adds the values from namesOf; those that take t return finished
 * text. The two tables turn the host's values into parts of text keys, so an ending or a phase
 * word has to match the keys of the translations.
 */
import type { CodeMapBuild, CodeMapCurationFailure, UnusableHelper } from "../../../contract";
import { localizeModelTier } from "../../catalogue";
import type { TextKey, Translate } from "../../i18n";
import { type CodeMapNotice, isFromNamingModel } from "../status/readStatus";

const HOSTED_PROVIDER = "Vantre";

/** For each reason why a model can't name the map's areas: the ends of two text keys. */
const ENDINGS = {
  provider_not_found: ["ProviderMissing", "providerMissing"],
  model_not_found: ["ModelMissing", "modelMissing"],
  api_key_removed: ["NoKey", "noKey"],
  not_chat_model: ["NotChat", "notChat"],
  signed_out: ["SignedOut", "signedOut"],
  no_subscription: ["NoSubscription", "noSubscription"],
  not_reachable: ["NotReachable", "notReachable"],
} as const;

/** Special hyphens and spaces prevent a line break within a model's name. */
export const namesOf = (about: { provider: string; model: string } | null | undefined) => ({
  provider: about?.provider ?? "",
  model: (about?.model ?? "").replaceAll("-", "\u2011").replaceAll(" ", "\u00a0"),
});

/**
 * Splits a rejected key from a problem with the hosted account; the other kinds pass unchanged.
 * Callers that compare the result with "auth" to offer the settings therefore skip the hosted
 * provider.
 */
export const failureKind = ({ kind, provider }: CodeMapCurationFailure) =>
  kind === "auth" && provider === HOSTED_PROVIDER ? "account" : kind;

export function helperText(helper: UnusableHelper): TextKey {
  // This reason has no entry in ENDINGS, so it must return before the lookup, where taking a
  // missing entry apart would throw.
  if (helper.reason === "not_eligible") return "common:codeMap.namingModel.body.notEligible";
  // For "signed_out", the naming model gets the key ending in "body.signedOut" and another helper
  // the one ending in "uncuratedHelperSignedOut".
  const [ofHelper, ofNamingModel] = ENDINGS[helper.reason];
  return isFromNamingModel(helper)
    ? `common:codeMap.namingModel.body.${ofNamingModel}`
    : `common:codeMap.uncuratedHelper${ofHelper}`;
}

/**
 * Without a failure nothing is appended, which leaves the general key "uncuratedFailed".
 */
export function namingFailureText(failure: CodeMapCurationFailure | null): TextKey {
  const endings = { account: "Account", auth: "Auth", quota: "Quota", other: "Other" } as const;
  return `common:codeMap.uncuratedFailed${failure ? endings[failureKind(failure)] : ""}`;
}

/** Returns "" if the user paused the build. */
export function pauseReasonText(
  t: Translate,
  build: CodeMapBuild,
  failure: CodeMapCurationFailure | null,
): string {
  // A failed build gets a reason even if no failure is known, namely the generic one. A paused
  // build gets one only if the budget stopped it.
  if (build.state === "failed")
    return t(
      `common:codeMap.failedResumable.${failure ? failureKind(failure) : "generic"}`,
      namesOf(failure),
    );
  return build.state === "paused" && build.pauseReason === "budget" ? t("common:codeMap.budgetPaused") : "";
}

/**
 * Tells the notices apart by the property they carry, not by their kind. The result is null for a
 * notice with neither property, and also if naming was skipped without a helper to blame.
 */
export const helperOf = (notice: CodeMapNotice): UnusableHelper | null =>
  "model" in notice ? notice.model : "skipped" in notice ? notice.skipped.helper : null;

export function noticeText(t: Translate, notice: CodeMapNotice): string {
  if (notice.kind === "rebuild_failed") return t("common:codeMap.rebuildFailedBody");
  if (notice.kind === "partial_naming") return t("common:codeMap.partialNamingBody");
  if (notice.kind === "degraded") return t("common:codeMap.degradedBody");
  const helper = helperOf(notice);
  if (!helper) return t("common:codeMap.namingSkipped.noHelper");
  const { reason, provider } = helper;
  // The model and its provider are first joined by a text of their own, so that each language can
  // order them, and the result is then put into the banner's text.
  if (isFromNamingModel(helper))
    return t(`common:codeMap.namingModel.${reason === "not_eligible" ? "bannerTooCostly" : "banner"}`, {
      model: t("settings:codeMap.namingModel.modelWithProvider", {
        model: localizeModelTier(helper.model),
        provider,
      }),
    });
  // As in helperText, this reason has to be handled before the lookup in ENDINGS.
  if (reason === "not_eligible") return t("common:codeMap.namingModel.banner", namesOf(helper));
  return t(`common:codeMap.namingSkipped.${ENDINGS[reason][1]}`, namesOf(helper));
}

/**
 * The first two phases share a word, so the title doesn't change between them.
 */
const PHASES = {
  discovering: "reading",
  extracting: "reading",
  linking: "linking",
  clustering: "grouping",
  curating: "naming",
  saving: "saving",
} as const;

export const progressTitle = ({ state, phase }: CodeMapBuild): TextKey =>
  state === "building" ? `common:codeMap.phase.${PHASES[phase]}` : "common:codeMap.pausedTitle";

export function progressLine(
  t: Translate,
  { state, phase, stalled, completed, total, etaSeconds }: CodeMapBuild,
): string {
  // A total of null or 0 gives no counts, which avoids "0 of 0". A completed count of 0 is valid,
  // hence the comparison with null.
  const counts = phase === "extracting" && completed !== null && total ? { completed, total } : null;
  if (state === "building") {
    // A stalled build shows neither counts nor the time left.
    if (stalled) return t(`common:codeMap.still.${PHASES[phase]}`);
    // Either part can be missing. The filter drops null and "", so the separator appears only
    // between two real parts.
    return [counts && t("common:codeMap.progress.files", counts), timeLeft(t, etaSeconds)]
      .filter(Boolean)
      .join(" · ");
  }
  // From here on the build is halted, and the line says what has been done so far instead of the
  // time left.
  if (counts) return t("common:codeMap.progress.filesRead", counts);
  if (phase === "curating") return t("common:codeMap.progress.namingPaused");
  return t(
    `common:codeMap.progress.${phase === "linking" || phase === "clustering" ? "allFilesRead" : "kept"}`,
  );
}

function timeLeft(t: Translate, seconds: number | null): string {
  if (seconds === null) return "";
  if (seconds < 10) return t("common:codeMap.eta.fewSeconds");
  // Minutes are rounded: 89 seconds give 1 minute and 90 give 2.
  return seconds < 60
    ? t("common:codeMap.eta.seconds", { seconds })
    : t("common:codeMap.eta.minutes", { minutes: Math.round(seconds / 60) });
}
