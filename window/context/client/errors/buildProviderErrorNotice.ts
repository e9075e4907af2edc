/*
 * Turns the text of a failed request into a notice for the user. Texts with a known beginning or
 * wording are answered first, since they need no status code. For the rest, the note about
 * attempts is split off, a status is read, and six groups of rules run in turn: account,
 * conversation, model, connection, request and status. A group returns undefined to pass the
 * failure on, and the last one always answers. No state is kept between calls; the options only
 * refine the wording and a few choices.
 */
import {
  ANSWER_IS_PAGE,
  ANSWER_MISSING,
  ANSWER_UNREADABLE,
  CLOSED_EARLY,
  GETS_NOWHERE,
  isModelsFailure,
  PROTOCOL_REFUSED,
  PROVIDER_DECLINED,
  parseMcpToolName,
  SERVER_MOVED,
  TOOL_REFUSED,
  tellsOfLoading,
  tellsOfNoTools,
  WENT_ON_ALONE,
  WINDOW_TOO_SMALL,
} from "../../../../contract";
import { LOCAL_PROVIDER } from "../../../catalogue";
import { formatNumber, i18n, wordsOfHost } from "../../../i18n";
import {
  classifySubscriptionError,
  isConnectionErrorText,
  isContextWindowExceededError,
  isModelNotFoundError,
  isOutputTruncatedError,
  isOwnErrorText,
  isPreviousResponseMissingText,
  isProviderAbortText,
  isRegionBlockedError,
  isRequestTooLargeError,
  isVerbatimErrorText,
} from "./errorKinds";
import {
  extractProviderErrorMessage,
  shorten,
  splitAttemptsSuffix,
  startsWithStatus,
  statusCodeInText,
  withoutStatus,
} from "./providerWords";
import type { ProviderNoticeOptions } from "./types";
import { windowNotice } from "./windowNotice";

const OVERLOADED = new Set(["503", "529", "520", "521", "522", "523", "524"]);
const SERVER_ERROR = new Set(["500", "502"]);
const TIMEOUT = new Set(["408", "504"]);
/**
 * An HTML page or a stack trace would make an unreadable notice, so a "<" or a line break is
 * enough to leave the reason out.
 */
const IS_PAGE_OR_TRACE = /[<\n]/;
/** For these status codes, the provider's own message says what to change. */
const EXPLAINED_BY_PROVIDER = new Set(["400", "402", "403", "404", "413", "422"]);

/** Explains in one sentence why a request failed and what helps. The first matching rule decides. */
export function buildProviderErrorNotice(
  errorText: string | null | undefined,
  options: ProviderNoticeOptions = {},
): string {
  if (!errorText) return "";
  if (isOwnErrorText(errorText)) return errorText;
  const ofHost = wordsOfHost(errorText);
  if (ofHost) return ofHost;
  const tooSmall = windowNotice(errorText);
  if (tooSmall) return tooSmall;
  if (errorText.startsWith(PROVIDER_DECLINED))
    return withReason(i18n.t("chat:errors.notice.declined"), errorText.slice(PROVIDER_DECLINED.length + 1));
  // This test also accepts the window's own texts, but those have returned above, so only a text
  // about a model preset gets this notice.
  if (isVerbatimErrorText(errorText)) return i18n.t("chat:errors.notice.modelNotSelected");
  // The next texts are compared whole because they carry nothing else. Those that bring a value
  // along, such as a place or a tool's name, are matched by their prefix and the value is cut off
  // behind it.
  if (errorText === ANSWER_MISSING) return i18n.t("chat:errors.notice.stoppedSilently");
  if (errorText === GETS_NOWHERE) return i18n.t("chat:errors.notice.getsNowhere");
  if (errorText === WENT_ON_ALONE) return i18n.t("chat:errors.notice.wentOnAlone");
  if (errorText === CLOSED_EARLY) return i18n.t("chat:errors.notice.closedEarly");
  if (errorText === ANSWER_IS_PAGE) return i18n.t("chat:errors.notice.webPage");
  if (errorText === ANSWER_UNREADABLE) return i18n.t("chat:errors.notice.unreadable");
  if (errorText.startsWith(SERVER_MOVED))
    return i18n.t("settings:models.provider.failure.moved", { place: errorText.slice(SERVER_MOVED.length) });
  if (errorText.startsWith(PROTOCOL_REFUSED)) return noticeOfProtocol(errorText);
  if (errorText.startsWith(TOOL_REFUSED)) return noticeOfTool(errorText.slice(TOOL_REFUSED.length));
  if (/timed out: no output for/.test(errorText)) return i18n.t("chat:errors.notice.silentProvider");
  // From here on, `message` lacks the suffix while `errorText` still has it. The rules receive one
  // or both.
  const { message, attempts } = splitAttemptsSuffix(errorText);
  const status = statusCodeInText(message);
  // The order matters where a failure fits several groups: a 429 is answered as a rate limit
  // before its wording is tested for a full window, and a region block comes before an unknown
  // model.
  return (
    noticeOfAccount(message) ??
    noticeOfConversation(message, errorText, status, attempts, options) ??
    noticeOfModel(errorText, status, options) ??
    noticeOfConnection(message, errorText, options) ??
    noticeOfRequest(errorText, status) ??
    noticeOfStatus(message, status, options)
  );
}

/** Explains the failures for which the host has a fixed text. Any other text is returned unchanged. */
export const translateFailure = (text: string): string =>
  text.startsWith(WINDOW_TOO_SMALL) || isModelsFailure(text) ? buildProviderErrorNotice(text) : text;

function noticeOfProtocol(errorText: string): string {
  const names: Record<string, string> = {
    "openai-chat-completions": i18n.t("settings:models.table.api.chatCompletions"),
    "openai-responses": i18n.t("settings:models.table.api.responses"),
    "anthropic-messages": i18n.t("settings:models.table.api.anthropic"),
  };
  const protocol = errorText.slice(PROTOCOL_REFUSED.length);
  // A protocol without a translated name is shown by its raw identifier.
  return i18n.t("chat:errors.notice.protocolRefused", { protocol: names[protocol] ?? protocol });
}

function noticeOfTool(name: string): string {
  const { isMcp, toolName: tool, serverName: server } = parseMcpToolName(name);
  return isMcp
    ? i18n.t("chat:errors.notice.mcpToolRefused", { tool, server })
    : i18n.t("chat:errors.notice.toolRefused", { tool });
}

/**
 * A blank reason gives the bare notice, so callers may pass an empty string when the provider said
 * nothing.
 */
const withReason = (notice: string, reason: string): string =>
  reason.trim()
    ? `${notice} ${i18n.t("chat:errors.notice.providerReason", { reason: shorten(reason.trim()) })}`
    : notice;

function formatWait(seconds: number): string {
  const minutes = Math.ceil(seconds / 60);
  // Rounds up at both steps, so the user isn't told to come back too early: 61 seconds become 2
  // minutes, 7200 become 2 hours, and 7260 become 121 minutes and then 3 hours. Below 120 minutes
  // the unit stays minutes.
  const [count, unit] = minutes < 120 ? [minutes, "minute"] : [Math.ceil(minutes / 60), "hour"];
  return formatNumber(count, { style: "unit", unit, unitDisplay: "long" });
}

/**
 * Takes precedence over the status rules, which would otherwise explain an account problem by its
 * number alone.
 */
function noticeOfAccount(message: string): string | undefined {
  if (/project_not_allowed/i.test(message)) return i18n.t("chat:errors.notice.projectNotAllowed");
  const account = classifySubscriptionError(message);
  if (account === "signed_out") return i18n.t("chat:errors.notice.vantreSignedOut");
  if (account === "no_subscription") return i18n.t("chat:errors.notice.vantreNoSubscription");
  return undefined;
}

function noticeOfConversation(
  message: string,
  errorText: string,
  status: string | null,
  attempts: number | null,
  { streamedPartialResponse }: ProviderNoticeOptions,
): string | undefined {
  if (isPreviousResponseMissingText(message)) return i18n.t("chat:errors.notice.previousResponseMissing");
  // Waiting doesn't help if the account has no credit left.
  if (status === "429" && message.includes("insufficient_quota"))
    return extractProviderErrorMessage(errorText) || i18n.t("chat:errors.notice.balanceAction");
  // Without a "[retry in …s]" note this is NaN, and for another status it is false; both skip the
  // next line. A wait of up to 60 seconds also falls through to the general rate limit notices.
  const wait = status === "429" && Number(/\[retry in (\d+)s\]/.exec(message)?.[1]);
  if (wait && wait > 60) return i18n.t("chat:errors.notice.rateLimitFor", { time: formatWait(wait) });
  // A count of attempts means that the request was already repeated, so the notice then says that
  // the limit still holds.
  if (status === "429")
    return attempts === null
      ? i18n.t("chat:errors.notice.rateLimit")
      : i18n.t("chat:errors.notice.rateLimitStillActive");
  if (isContextWindowExceededError(message)) return i18n.t("chat:errors.contextWindowExceeded");
  if (isOutputTruncatedError(message) || isOutputTruncatedError(errorText))
    return i18n.t("chat:errors.notice.outputTruncated");
  // The same failure reads differently once part of the answer is on the screen: the reply
  // stopped, rather than never came.
  if (/provider round produced no output/i.test(message))
    return i18n.t(
      streamedPartialResponse ? "chat:errors.notice.stoppedSilently" : "chat:errors.notice.emptyRound",
    );
  // A message that begins with a status, or wraps a 4xx from upstream, is a refusal with a cause.
  // It is left to the later rules even if it also looks like an abort.
  const isRefusal = startsWithStatus(message) || /Upstream request failed:\s*\[4\d\d\]/.test(message);
  // The pattern drops the tag and a following error type or status: "[api_error] overloaded_error
  // Busy" leaves "Busy" as the reason. If nothing matches, the notice stands without one.
  if (isProviderAbortText(message) && !isRefusal)
    return withReason(
      i18n.t("chat:errors.notice.providerAbort"),
      /^\[\w+\] (?:\w*_error |\d{3} )?(.*)/s.exec(message)?.[1] ?? "",
    );
  return undefined;
}

function noticeOfModel(
  errorText: string,
  status: string | null,
  { modelLabel = "", isLocal, isRetired }: ProviderNoticeOptions,
): string | undefined {
  // Comes before the test for an unknown model, because "model X is not available in your country"
  // fits both.
  if (isRegionBlockedError(errorText)) {
    const words = withoutStatus(errorText);
    // Only a text with a space in it can be a sentence worth showing. A bare code is replaced by
    // the window's own words.
    return /\s/.test(words) ? shorten(words) : i18n.t("chat:errors.regionBlocked");
  }
  if (tellsOfNoTools(errorText))
    return withReason(i18n.t("chat:errors.notice.noTools"), extractProviderErrorMessage(errorText) ?? "");
  if (status === "503" && tellsOfLoading(errorText)) return i18n.t("chat:errors.notice.loading");
  // Checked before the unknown model below, so that a retired model is named as such.
  if (isRetired && (status === "400" || status === "404")) return i18n.t("chat:errors.notice.modelRetired");
  // Other statuses are excluded, so a server error that happens to mention a missing model isn't
  // blamed on the choice of model.
  if ((!status || status === "400" || status === "404") && isModelNotFoundError(errorText)) {
    // Splits at the first " · ": "P · M · x" gives the provider "P" and the model "M · x". A label
    // without the separator leaves both undefined and leads to the general notice.
    const [, provider, model] = /^(.*?) · (.*)$/s.exec(modelLabel) ?? [];
    return provider?.trim() && model?.trim()
      ? i18n.t("chat:errors.modelNotFoundForProvider", { provider: provider.trim(), model: model.trim() })
      : i18n.t("chat:errors.modelNotFound");
  }
  if (!isLocal) return undefined;
  const model = localModelName(modelLabel) || i18n.t("chat:localEngine.unnamedModel");
  if (errorText.includes("[local-engine-down]")) return i18n.t("chat:localEngine.dispatchBlocked", { model });
  if (errorText.includes("[local-engine-starting]"))
    return i18n.t("chat:localEngine.dispatchStarting", { model });
  return undefined;
}

/**
 * Without a "·", `lastIndexOf` gives -1 and the slice starts at 0, so the whole label is used.
 * "Local · Local tiny" becomes "tiny", and a label of just "Local" becomes empty, for which the
 * caller puts in a placeholder name.
 */
const localModelName = (label: string): string =>
  label
    .slice(label.lastIndexOf("·") + 1)
    .trim()
    .replace(/^Local\b\s*/, "");

function noticeOfConnection(
  message: string,
  errorText: string,
  { isLocal, providerName, streamedPartialResponse }: ProviderNoticeOptions,
): string | undefined {
  // For a local model, a refused or unreachable address gets its own notice, before the general
  // one that names a provider.
  if (isLocal && /econnrefused|enotfound|eaddrnotavail|connection error\./i.test(errorText))
    return i18n.t("chat:errors.connectionRefused");
  if (!isConnectionErrorText(message)) return undefined;
  const target = providerName || i18n.t("chat:errors.notice.providerObject");
  return streamedPartialResponse
    ? i18n.t("chat:errors.notice.connectionDroppedMidReply", { target })
    : i18n.t("chat:errors.notice.connection", { target });
}

function noticeOfRequest(errorText: string, status: string | null): string | undefined {
  // Is false, null or empty when the status isn't in the set or no message can be extracted; the
  // size test below then still has its turn.
  const words = status && EXPLAINED_BY_PROVIDER.has(status) && extractProviderErrorMessage(errorText);
  if (words) return words;
  return status === "413" || isRequestTooLargeError(errorText)
    ? i18n.t("chat:errors.requestTooLarge")
    : undefined;
}

function noticeOfStatus(
  message: string,
  status: string | null,
  { providerName: provider, omitBillingAction, isLocal }: ProviderNoticeOptions,
): string {
  // No status and no known wording: nothing more can be said about the cause.
  if (!status) return i18n.t("chat:errors.notice.default");
  const subject = provider || i18n.t("chat:errors.notice.providerSubject");
  if (OVERLOADED.has(status)) return i18n.t("chat:errors.notice.overloaded", { subject, status });
  if (SERVER_ERROR.has(status)) {
    const notice = i18n.t("chat:errors.notice.serverError", { subject, status });
    // A server on the user's machine fails for reasons that they can change, such as too little memory.
    const reason = isLocal ? extractProviderErrorMessage(message) : null;
    return reason && !IS_PAGE_OR_TRACE.test(reason) ? withReason(notice, reason) : notice;
  }
  if (TIMEOUT.has(status)) return i18n.t("chat:errors.notice.timeout", { status });
  switch (status) {
    case "401":
      // The usual notice names a field for the key, which the local provider doesn't have.
      if (provider === LOCAL_PROVIDER.name) return i18n.t("chat:errors.notice.localNeedsKey");
      // Names the provider if it is known, so that the user can tell which key was refused.
      return provider
        ? i18n.t("chat:errors.notice.unauthenticatedWithProvider", { provider })
        : i18n.t("chat:errors.notice.unauthenticated");
    case "402": {
      const balance = provider
        ? i18n.t("chat:errors.notice.balanceWithProvider", { provider })
        : i18n.t("chat:errors.notice.balance");
      // The caller can leave out the advice on what to do about the balance, and then only the
      // fact remains.
      return omitBillingAction ? balance : `${balance} ${i18n.t("chat:errors.notice.balanceAction")}`;
    }
    case "403":
      return i18n.t("chat:errors.notice.forbidden");
    case "404":
      return i18n.t("chat:errors.modelNotFound");
    default:
      // Takes the remaining client errors, such as a 400 without a usable message. 429 doesn't get
      // this far, since the conversation rules answer it.
      return status.startsWith("4")
        ? i18n.t("chat:errors.notice.rejected", { status })
        : i18n.t("chat:errors.notice.default");
  }
}
