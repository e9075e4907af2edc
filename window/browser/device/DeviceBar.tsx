/*
 * Shows the controls for a page at a device's size: presets, fields for width and height with a
 * swap button, and the zoom. The bar holds neither size nor zoom itself; it hands requests to the
 * callbacks and shows the values that come back as props. The fields keep only the text being
 * typed, and each caller checks the number before using it.
 */
import { type KeyboardEvent, useState } from "react";
import { isViewportInLimits, VIEWPORT_LIMITS, type Viewport } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button, IconButton, MinusIcon, PlusIcon, SwapIcon, Tooltip } from "../../kit";
import styles from "./DeviceFrame.module.css";
import { DEVICE_PRESETS } from "./devicePresets";
import type { BrowserViewport } from "./useBrowserViewport";

/** in percent */
const ZOOM = { min: 25, max: 200 };
const ZOOM_STEP = 25;
const ABOVE = { direction: "top" } as const;

export function DeviceBar({
  viewport,
  zoom,
  onZoomChange,
  onPresetSelect,
  onReset,
}: BrowserViewport & { viewport: Viewport }) {
  const { t } = useTranslation();
  const { width, height } = viewport;
  const percent = Math.round(zoom * 100);
  // Works in whole percent and returns to a factor at the end. From a zoom of 0.9, a step of 25
  // gives 115 and so 1.15; from 1.9 it would give 215, which is cut to 200 and so 2.
  const zoomBy = (step: number) => onZoomChange(Math.min(ZOOM.max, Math.max(ZOOM.min, percent + step)) / 100);
  // A size outside the limits is dropped without a request, so the field falls back to the current
  // value. A swap goes through the same check, since a width that is allowed may not be allowed as
  // a height.
  const resize = (size: Viewport) => isViewportInLimits(size) && onPresetSelect(size);
  return (
    <div className={styles.bar}>
      <div className={styles.group}>
        {DEVICE_PRESETS.map((preset) => (
          <Tooltip key={preset.name} content={`${preset.width}×${preset.height}`} {...ABOVE}>
            <Button
              variant="quiet"
              aria-pressed={preset.width === width && preset.height === height}
              onClick={() => onPresetSelect(preset)}
            >
              {preset.name}
            </Button>
          </Tooltip>
        ))}
      </div>
      <div className={styles.group}>
        <BarField
          label={t("common:deviceFrame.widthRange", VIEWPORT_LIMITS.width)}
          text={String(width)}
          onCommit={(width) => resize({ width, height })}
        />
        <IconButton
          icon={SwapIcon}
          iconSize={13}
          tooltip={ABOVE}
          label={t("common:deviceFrame.swapWidthHeight")}
          onClick={() => resize({ width: height, height: width })}
        />
        <BarField
          label={t("common:deviceFrame.heightRange", VIEWPORT_LIMITS.height)}
          text={String(height)}
          onCommit={(height) => resize({ width, height })}
        />
      </div>
      <div className={styles.group}>
        <IconButton
          icon={MinusIcon}
          iconSize={13}
          tooltip={ABOVE}
          label={t("common:deviceFrame.zoomOut", ZOOM)}
          onClick={() => zoomBy(-ZOOM_STEP)}
        />
        <BarField
          label={t("common:deviceFrame.zoomLevel", ZOOM)}
          text={`${percent}%`}
          onCommit={(typed) => typed >= ZOOM.min && typed <= ZOOM.max && onZoomChange(typed / 100)}
        />
        <IconButton
          icon={PlusIcon}
          iconSize={13}
          tooltip={ABOVE}
          label={t("common:deviceFrame.zoomIn", ZOOM)}
          onClick={() => zoomBy(ZOOM_STEP)}
        />
      </div>
      <Tooltip content={t("common:deviceFrame.resetViewportAndZoom")} {...ABOVE}>
        <Button variant="quiet" onClick={onReset}>
          {t("common:buttons.reset")}
        </Button>
      </Tooltip>
    </div>
  );
}

/** A field that applies its text when it loses the focus, and then shows the current value. */
function BarField({
  label,
  text,
  onCommit,
}: {
  label: string;
  text: string;
  /**
   * Gets NaN if the text doesn't begin with a number, so the range check has to refuse that too.
   * The comparisons for the zoom do, because they are false for NaN.
   */
  onCommit: (value: number) => void;
}) {
  // Undefined while nothing has been typed; the field then follows the text prop.
  const [typed, setTyped] = useState<string>();
  const leaveByKey = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key !== "Enter" && event.key !== "Escape") return;
    event.preventDefault();
    // Written to the element directly, because blur runs the handler below before a state change
    // could be rendered. The handler then finds the text unchanged and commits nothing.
    if (event.key === "Escape") event.currentTarget.value = text;
    // Enter has no commit of its own: losing the focus does it, so a value is applied once.
    event.currentTarget.blur();
  };
  return (
    <Tooltip content={label} {...ABOVE}>
      <input
        aria-label={label}
        inputMode="numeric"
        value={typed ?? text}
        onChange={({ target }) => setTyped(target.value)}
        onFocus={({ target }) => target.select()}
        onKeyDown={leaveByKey}
        onBlur={({ target }) => {
          // Unchanged text commits nothing, so merely passing through a field has no effect.
          // Percent signs are removed first because parseInt would give NaN for "%110"; trailing
          // text and fractions are cut off, so "120.7" gives 120.
          if (target.value !== text) onCommit(Number.parseInt(target.value.replaceAll("%", ""), 10));
          // Shows the prop again, whether the value was accepted or refused.
          setTyped(undefined);
        }}
      />
    </Tooltip>
  );
}
