import type { ReactNode } from "react";
import { DeviceBar } from "./DeviceBar";
import styles from "./DeviceFrame.module.css";
import { findDevicePreset } from "./devicePresets";
import type { BrowserViewport } from "./useBrowserViewport";

/** The area of the page: the whole pane, or the size of a device with a bar to change it. */
export function DeviceFrame({ viewport, children, ...bar }: BrowserViewport & { children: ReactNode }) {
  const device = viewport && findDevicePreset(viewport.width, viewport.height);
  return (
    <>
      {/* First in the DOM, because Tab can't move the focus out of the page. CSS places it below. */}
      {viewport && <DeviceBar viewport={viewport} {...bar} />}
      <div className={styles.area} data-active={viewport ? true : undefined}>
        <div className={styles.device}>
          {viewport && (
            <div className={styles.label}>
              {device && `${device.name} · `}
              {viewport.width}×{viewport.height}
            </div>
          )}
          <div className={styles.page} style={viewport ?? undefined}>
            {children}
          </div>
        </div>
      </div>
    </>
  );
}
