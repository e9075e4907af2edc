/*
 * Draws a button with the current model's name, a control for its reasoning effort if it supports
 * one, and the floating list while that is open. The caller owns the chosen preset: each choice
 * leaves through setSelectedModelPreset and has to come back as selectedModelPreset to be shown.
 * Picking a model also records it among the recent ones, and choosing an effort also updates the
 * model at its provider.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { ModelPreset, ReasoningEffort } from "../../../contract";
import {
  effortInForce,
  getCondensedDisplayName,
  getDisplayName,
  localizeModelDisplayName,
} from "../../catalogue";
import { useUpdateModelOnProvider } from "../../core";
import { useTranslation } from "../../i18n";
import { ChevronDownIcon } from "../../kit";
import { useMainContext } from "../mainContext/MainProvider";
import { FloatingList } from "./FloatingList";
import styles from "./ModelSelector.module.css";
import { OfferedModels } from "./OfferedModels";
import { ReasoningControl } from "./ReasoningControl";
import { useRecentModels } from "./recentModels";
import triggerStyles from "./Trigger.module.css";
import { UnavailableNotice } from "./UnavailableNotice";

interface ModelSelectorProps {
  selectedModelPreset?: ModelPreset | null;
  setSelectedModelPreset: (preset: ModelPreset) => void;
  /** shows short labels */
  condensed?: boolean;
  /** the chosen model can't be used; the next two fields say which model that is, and why */
  isUnavailable?: boolean;
  /**
   * Without a name no notice appears, even if isUnavailable is set.
   */
  unavailableModelName?: string | null;
  unavailabilityReason?: string | null;
  /** shown before the model's name */
  tokenCircle?: ReactNode;
  /** opens with the keyboard shortcut, which only one selector on the screen may take */
  takesShortcut?: boolean;
}

/** Shows the current model and its reasoning effort, and offers all models that can be used now. */
export function ModelSelector({
  selectedModelPreset: preset,
  setSelectedModelPreset,
  condensed = false,
  isUnavailable,
  unavailableModelName,
  unavailabilityReason,
  tokenCircle,
  takesShortcut = true,
}: ModelSelectorProps) {
  const { t } = useTranslation();
  const { providers } = useMainContext();
  const updateModel = useUpdateModelOnProvider();
  const [recent, remember] = useRecentModels();
  // FloatingList uses this to place itself and to ignore presses on the button. Otherwise the
  // press would close the list and the click that follows would open it again.
  const trigger = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);

  useEffect(() => {
    if (!takesShortcut) return;
    const toggle = () => {
      // Chats that are hidden have a selector too, which must not open.
      if (trigger.current?.offsetParent) setOpen((wasOpen) => !wasOpen);
    };
    // The event goes to the window, so it reaches every mounted selector that listens; each
    // decides in toggle whether it is the one to open.
    window.addEventListener("open-model-picker", toggle);
    return () => window.removeEventListener("open-model-picker", toggle);
  }, [takesShortcut]);

  // Stays undefined if there is no preset, or if its provider or model is no longer listed. The
  // effort then falls back to medium, and the reasoning control isn't drawn.
  const model = providers
    .find(({ id }) => id === preset?.provider_id)
    ?.models.find(({ id }) => id === preset?.model_id);
  const effort = model ? effortInForce(model, preset?.reasoning_effort) : "medium";
  const chooseEffort = (chosen: ReasoningEffort) => {
    if (!preset) return;
    // The effort goes to two places: the preset that the caller holds, whose other fields are
    // kept, and the model's entry at its provider.
    setSelectedModelPreset({ ...preset, reasoning_effort: chosen });
    updateModel(preset.provider_id, preset.model_id, { reasoning_effort: chosen });
  };
  const name = localizeModelDisplayName(
    condensed ? getCondensedDisplayName(preset, providers) : getDisplayName(preset, providers),
  );

  return (
    <div className={styles.row} data-condensed={condensed || undefined}>
      <button
        ref={trigger}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        aria-label={`${t("chat:input.modelSelector.ariaLabel")}: ${name}`}
        data-companion-target="model-selector"
        className={`dropdown-container ${triggerStyles.trigger}`}
        onClick={() => setOpen(!isOpen)}
      >
        {tokenCircle}
        <span className={triggerStyles.name}>{name}</span>
        <ChevronDownIcon size={12} className={triggerStyles.chevron} />
      </button>
      {model?.supportsReasoningEffort && (
        <ReasoningControl model={model} effort={effort} condensed={condensed} onChoose={chooseEffort} />
      )}
      {isOpen && (
        <FloatingList
          trigger={trigger}
          role="dialog"
          aria-label={t("chat:input.modelSelector.ariaLabel")}
          onClose={close}
        >
          <OfferedModels
            selected={preset}
            effort={effort}
            recent={recent}
            notice={
              isUnavailable &&
              unavailableModelName && (
                <UnavailableNotice modelName={unavailableModelName} reason={unavailabilityReason} />
              )
            }
            onClose={close}
            onPick={(picked) => {
              // For a stopped local model this can run after OfferedModels has already closed the
              // list, because the pick then comes from within startModel. For other models nothing
              // else closes the list, so close is needed here.
              remember(picked);
              setSelectedModelPreset(picked);
              close();
            }}
          />
        </FloatingList>
      )}
    </div>
  );
}
