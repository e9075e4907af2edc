import { useCallback, useEffect, useRef, useState } from "react";
import { peekTabCorrelationId, type Tab, takeTabCorrelationId, useTabActions } from "../../chat";
import type { RemoteWebView } from "../webView/RemoteWebView";
import { useWebView } from "../webView/useWebView";
import { createPageLoad } from "./pageLoad";
import { reportToHost } from "./reportToHost";

/** Creates a tab's web view, loads the pages that the tab requests, and updates the tab when the page changes. */
export function useWebviewEvents(
  { id: tabId, url = "", requestedUrl, navToken = 0 }: Tab,
  hasKeyboard: () => boolean,
  onTitleChange?: (title: string) => void,
) {
  const actions = useTabActions();
  const [load] = useState(() => {
    const update = (change: Partial<Tab>) => actions.updateTab(tabId, { ...change, updatedAt: Date.now() });
    return createPageLoad(url, {
      onUrlChange: (url) => update({ url }),
      onFaviconChange: (favicon) => update({ favicon }),
      onTitleChange: (title) => {
        update({ title });
        onTitleChange?.(title);
      },
    });
  });

  const follow = useCallback(
    (view: RemoteWebView) => {
      view.on((event) => {
        // Must run before `reportToHost`, which removes the correlation id. The first load needs this id, by
        // which the host recognises the page that it requested.
        load.hear(event);
        reportToHost(tabId, view, event);
        if (event.type === "closed") actions.closePageTab(tabId);
        // A page opened by the agent's click mustn't cover the chat or take the focus from the user.
        if (event.type === "popup")
          actions.openPopupTab(tabId, event.correlationId, hasKeyboard() && !event.isBehind);
      });
      const { reload, goBack, goForward, clearHistory } = view;
      let isFirst = true;
      function loadURL(url: string, isRequested: boolean): Promise<void> {
        // The first load leaves the correlation id for `reportToHost`, which removes it once the page is
        // ready. Later loads remove it here, since no page gets ready if only the part after "#" changes.
        const read = isFirst ? peekTabCorrelationId : takeTabCorrelationId;
        isFirst = false;
        return view.loadURL(url, isRequested ? read(tabId) : undefined);
      }
      return load.attach({ load: loadURL, reload, goBack, goForward, clearHistory });
    },
    [load, tabId, actions, hasKeyboard],
  );
  const view = useWebView(tabId, follow);

  const lastToken = useRef(navToken);
  useEffect(() => {
    if (requestedUrl === undefined || navToken === lastToken.current) return;
    lastToken.current = navToken;
    if (requestedUrl) load.request(requestedUrl);
  }, [load, requestedUrl, navToken]);

  return { view, load };
}
