/*
 * Connects the shared token measurements to the ring, and must be rendered inside a
 * PromptTokensProvider. The quarter turn back makes the ring fill from the top, as an SVG circle's
 * stroke starts on the right.
 */
import { useTranslation } from "../../i18n";
import { usePromptTokens } from "./promptTokens";
import { TokenCircle } from "./TokenCircle";

/** Shows how full the model's context window will be with the current message. */
export function PromptTokenRing() {
  const { t } = useTranslation();
  const { mainPromptTokenCount, contextWindowTokens, mainPromptTokenDetails, lastRoundCacheStats } =
    usePromptTokens();
  // A window of 0 gives NaN or Infinity, which is drawn as an empty ring.
  const share = mainPromptTokenCount / contextWindowTokens;
  return (
    <TokenCircle
      pct={Number.isFinite(share) ? share : 0}
      tokenCount={mainPromptTokenCount}
      maxTokens={contextWindowTokens}
      tokenDetails={mainPromptTokenDetails}
      title={t("chat:input.modelSelector.mainPromptTitle")}
      cacheStats={lastRoundCacheStats}
      style={{ rotate: "-90deg" }}
    />
  );
}
