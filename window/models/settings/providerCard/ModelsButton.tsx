/*
 * Turns the result of modelsButtonState into a labelled button and acts on it. With models
 * present, a click toggles the provider's expanded flag in the store. Without any, it first runs
 * validateApiKey and waits for it to finish. Afterwards the card is scrolled back into view.
 */
import type { ModelProvider } from "../../../../contract";
import { useGlobalStore } from "../../../core";
import { useTranslation } from "../../../i18n";
import { Button, ChevronDownIcon, Tooltip } from "../../../kit";
import { validateApiKey } from "../../keys/typedKeys";
import { toggleProviderExpanded } from "../providerActions";
import { modelsButtonState } from "./modelsButtonState";
import styles from "./ProviderCard.module.css";

interface ModelsButtonProps {
  provider: ModelProvider;
  isValidating: boolean;
}

/** Shows or hides the provider's models, and loads them first if there are none. */
export function ModelsButton({ provider, isValidating }: ModelsButtonProps) {
  const { t } = useTranslation();
  // A provider that was never opened has no entry, which counts as closed.
  const isExpanded = useGlobalStore((store) => store.expandedProviders[provider.id] === true);
  const state = modelsButtonState(provider, { isExpanded, isValidating });
  // Functions, so that just the label for the current kind is translated. "load" and "disabled"
  // share a text, and the hint explains the difference.
  const labels = {
    hide: () => t("settings:models.provider.button.hideModels"),
    loading: () => t("settings:models.provider.button.loadingModels"),
    load: () => t("settings:models.provider.button.showAvailableModelsNoCount"),
    disabled: () => t("settings:models.provider.button.showAvailableModelsNoCount"),
    show: () => t("settings:models.provider.button.showAvailableModels", { count: provider.models.length }),
  };
  // The card is looked up at the click and passed in, because the event's currentTarget is gone
  // once the wait is over. state and isExpanded also keep their values from the time of the click.
  const run = async (card: Element | null) => {
    if (state.kind === "load") await validateApiKey(provider.id);
    // The flag can already be set while there are no models. Toggling it then would close the card
    // just as its models arrive.
    if (state.kind === "load" && isExpanded) return;
    toggleProviderExpanded(provider.id);
    // An open card takes the full width, which can move it to another row and out of view.
    requestAnimationFrame(() => card?.scrollIntoView({ block: "nearest" }));
  };
  // False unless the button is disabled, which also switches the tooltip off.
  const hint =
    state.kind === "disabled" &&
    t(
      state.reason === "noEndpoint"
        ? "settings:models.provider.tooltip.addUrlToLoadModels"
        : "settings:models.provider.tooltip.noModelsAvailable",
    );
  return (
    <Tooltip content={hint} disabled={!hint} direction="bottom">
      <Button
        variant="quiet"
        busy={state.kind === "loading"}
        disabled={state.kind === "disabled"}
        aria-expanded={isExpanded && provider.models.length > 0}
        className={styles.models}
        onClick={({ currentTarget }) => void run(currentTarget.closest("section"))}
      >
        {labels[state.kind]()}
        {state.kind !== "loading" && <ChevronDownIcon size={12} />}
      </Button>
    </Tooltip>
  );
}
