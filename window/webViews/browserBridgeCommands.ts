/*
 * Holds the commands that can be run on a web page, by the name used in a request. Arguments
 * arrive as unknown values, so each command that uses them checks or converts them first. Failures
 * are thrown, with a fixed word in front for loads.
 */
import { BLANK_PAGE, type PageArea } from "../../contract";
import type { WebView } from "./webviewRegistry";

function isLoadable(url: unknown): url is string {
  if (typeof url !== "string" || url !== url.trim()) return false;
  return url === BLANK_PAGE || (URL.canParse(url) && /^(?:https?|vantre-file):$/.test(new URL(url).protocol));
}

async function loadURL(view: WebView, url: unknown): Promise<true> {
  if (!isLoadable(url))
    throw new Error(
      `SCHEME_REJECTED: only http(s)/about:blank URLs are allowed, got ${String(url).slice(0, 80)}`,
    );
  try {
    await view.loadURL(url);
  } catch (error) {
    // The code is preferred to the message, so a failed load reads like "NAVIGATION_FAILED:
    // ERR_FAILED".
    const { code, message } = error as Error & { code?: string };
    // With ERR_ABORTED, a redirect or a newer navigation has replaced this one, which isn't an error.
    if (code !== "ERR_ABORTED") throw new Error(`NAVIGATION_FAILED: ${code ?? message ?? error}`);
  }
  return true;
}

/**
 * The answer means that the step has begun, not that the page has loaded.
 */
const started = (step: "reload" | "goBack" | "goForward") => (view: WebView) => {
  view[step]();
  return true;
};

export const browserBridgeCommands: Record<string, (view: WebView, ...args: unknown[]) => unknown> = {
  executeJS: (view, script) => view.executeJavaScript(String(script)),
  // A null area becomes undefined, and a missing quality becomes 80.
  capturePage: (view, area, quality) =>
    view.capturePage((area ?? undefined) as PageArea | undefined, Number(quality ?? 80)),
  getURL: (view) => view.getURL(),
  getTitle: (view) => view.getTitle(),
  isLoading: (view) => view.isLoading(),
  loadURL,
  reload: started("reload"),
  goBack: started("goBack"),
  goForward: started("goForward"),
  getWebContentsId: (view) => view.getWebContentsId(),
  // Nothing is done here, since the host changes the size itself.
  setViewport: (_view, width, height) => ({ method: "resize", width, height }),
};
