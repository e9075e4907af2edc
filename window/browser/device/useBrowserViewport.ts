import { useEffect, useState } from "react";
import type { Viewport } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { webviewRegistry } from "../../webViews";

export interface BrowserViewport {
  /** null if the page isn't shown at a device's size */
  viewport: Viewport | null;
  zoom: number;
  onZoomChange(zoom: number): void;
  onPresetSelect(size: Viewport): void;
  onReset(): void;
}

/**
 * The device size, such as a phone's, at which a tab's page is shown. The host controls it: the window
 * requests changes and shows what the host reports.
 */
export function useBrowserViewport(tabId: string): BrowserViewport {
  const { ipc } = window.hostAPI;
  const [viewport, setViewport] = useState(() => webviewRegistry.getCachedViewport(tabId));
  const [zoom, setZoom] = useState(1);

  useEffect(() => {
    let isOver = false;
    function follow(reported: Viewport | null): void {
      if (isOver) return;
      const size =
        reported?.width && reported.height ? { width: reported.width, height: reported.height } : null;
      webviewRegistry.cacheViewport(tabId, size);
      setViewport(size);
      if (!size) setZoom(1);
    }
    const stop = ipc.on(
      "browser:viewport:changed",
      (_event, changed) => changed.tabId === tabId && follow(changed),
    );
    ipc
      .invoke("browser:viewport:get", tabId)
      .then(follow, () =>
        logger.warn(LogCategory.CHAT, "[BrowserTab] Viewport query failed for tab {}", tabId),
      );
    return () => {
      isOver = true;
      stop();
    };
  }, [ipc, tabId]);

  const ask = ({ width, height }: Viewport) => ipc.send("browser:viewport:set", { tabId, width, height });
  return {
    viewport,
    zoom,
    onZoomChange: setZoom,
    onPresetSelect: ask,
    onReset: () => ask({ width: 0, height: 0 }),
  };
}
