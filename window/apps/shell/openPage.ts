import type { AppOpenRequest, AppRecord } from "../../../contract";
import { loadApps } from "../../routines";
import type { AppWebviewPhase } from "./appWebviewHealth";
import { type ShownApp, showApp } from "./showApp";

export type PagePhase = AppWebviewPhase | "stopped";

/** The callbacks of the view that shows the page. */
interface View {
  onPhase(phase: PagePhase): void;
  /** the user clicked on a link that leads out of the app */
  onLink(address: string): void;
}

/** Includes the folder, because a reinstalled app has another one. */
type Installed = ShownApp & Pick<AppRecord, "dir">;

interface OpenPage {
  key: string;
  url: string;
  frames: HTMLElement;
  phase: PagePhase;
  view: View;
  end(): void;
}

type Place = HTMLElement & { moveBefore?(node: Node, before: null): void };

let shown: OpenPage | undefined;
/** the hidden page, until a view shows it again or its app is removed */
let kept: OpenPage | undefined;
let unfollowKept = () => {};
let left: AppOpenRequest | null = null;

const keyOf = ({ id, name, serveMode, dir }: Installed, url: string): string =>
  JSON.stringify([id, name, serveMode, dir, url]);

/**
 * Returns the app that was open when the last view was unmounted. Apps don't depend on the project, so the next view
 * continues with it.
 */
export function takeLeftApp(): AppOpenRequest | null {
  const request = left;
  left = null;
  return request;
}

/** Keeps the page when its view is unmounted, with everything that was typed into it. */
export function leaveApp(request: AppOpenRequest): void {
  left = request;
  const shelf: Place = document.createElement("div");
  // Only `moveBefore` can move a frame without reloading it.
  if (!shown || !shelf.moveBefore) return;
  // The page keeps its size, because a stolen focus can only be noticed in an element with a layout.
  shelf.className = shown.frames.parentElement?.className ?? "";
  shelf.style.cssText = "position: fixed; inset: 0; visibility: hidden";
  document.body.append(shelf);
  shelf.moveBefore(shown.frames, null);
  const page = shown;
  kept = page;
  unfollowKept = window.appsAPI.onChanged(async () => {
    const app = (await loadApps()).find(({ id, disabled }) => id === request.appId && !disabled);
    if (kept !== page || (app && keyOf(app, page.url) === page.key)) return;
    if (!app) left = null;
    takeKept();
    page.end();
    shelf.remove();
  });
}

function takeKept(): OpenPage | undefined {
  const page = kept;
  kept = undefined;
  unfollowKept();
  return page;
}

/** Shows an app's page until the returned function is called. If the page was kept by `leaveApp`, it's reused. */
export function showPage(place: Place, app: Installed, url: string, view: View): () => void {
  const key = keyOf(app, url);
  const before = takeKept();
  const shelf = before?.frames.parentElement;
  const page = before?.key === key ? before : open();
  if (page === before) {
    place.moveBefore?.(page.frames, null);
    page.view = view;
  } else before?.end();
  shelf?.remove();
  shown = page;
  view.onPhase(page.phase);

  function open(): OpenPage {
    const frames = place.appendChild(document.createElement("div"));
    const opened: OpenPage = { key, url, frames, phase: "loading", view, end: () => {} };
    opened.end = showApp(
      frames,
      app,
      url,
      (phase) => {
        opened.phase = phase;
        opened.view.onPhase(phase);
      },
      (address) => opened.view.onLink(address),
    );
    return opened;
  }

  return () => {
    if (shown === page) shown = undefined;
    if (kept === page) return;
    page.end();
    page.frames.remove();
  };
}
