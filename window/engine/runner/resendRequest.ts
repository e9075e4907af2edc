/*
 * Decides whether a failed model request is sent again: after a lost connection, or without images
 * once the provider has refused them. Both functions read the outcome that `sendRequest` left on
 * the shared call, so a request must have ended before they run. If they don't apply, they leave
 * `call.failure` as it is.
 */
import type { ProviderMessage } from "../../../contract";
import { isTransientNetworkError } from "../../context";
import { getMediaCapabilities, isMediaRefusal, useGlobalStore, withUnsupportedMedia } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { failureText } from "../stream/readFailure";
import { sendRequest } from "./sendRequest";
import type { TurnCall } from "./turnCall";

/** Sends a failed request again, if the model hasn't said or done anything yet. */

const FIRST_WAIT_MS = 400;
/**
 * With two retries the waits are 400 ms and 800 ms (400 * 2 ** 0 and 400 * 2 ** 1), so up to three
 * requests are sent in all.
 */
const MOST_RETRIES = 2;

export async function retryLostConnection(call: TurnCall): Promise<void> {
  for (let retry = 0; retry < MOST_RETRIES; retry++) {
    // Read anew in each round, since `sendRequest` clears the failure and may set another one.
    const { failure, hasActed } = call;
    if (!failure || hasActed || !isTransientNetworkError(failure.error)) return;
    await new Promise((resolve) => setTimeout(resolve, FIRST_WAIT_MS * 2 ** retry));
    // The user may have stopped the turn during the wait.
    if (call.isStopped) return;
    await sendRequest(call, call.preset);
  }
}

const holdsImage = ({ content }: ProviderMessage): boolean =>
  Array.isArray(content) && content.some(({ type }) => type === "image");

/** Sends the request without images, if the provider rejected them and the model's support was unknown. */
export async function retryWithoutImages(call: TurnCall): Promise<void> {
  const { failure, hasActed, preset, messages } = call;
  if (!failure || hasActed || !messages.some(holdsImage)) return;
  // A known capability isn't questioned: if it already says yes or no, the refusal stays an
  // ordinary failure.
  if (getMediaCapabilities(preset).image !== "unknown" || !isMediaRefusal(failure.error, "image")) return;
  useGlobalStore.getState().recordMediaRejection(preset.provider_id, preset.model_id, "image");
  const text = failureText(failure.error, "unknown");
  call.log(`Provider refused image content (${text}) — retrying once without images`);
  // The changed preset stays on the call, so later requests that use `call.preset` leave the
  // images out too.
  call.preset = withUnsupportedMedia(preset, ["image"]);
  await sendRequest(call, call.preset);
  if (call.failure || call.isStopped) return;
  const model = preset.displayName || preset.name;
  useNotificationQueueStore
    .getState()
    .showTransientToast(i18n.t("chat:errors.mediaRejectedImages", { model }), "info");
}
