import type { Protocol } from "devtools-protocol";
import { BLANK_PAGE, ERROR_PAGE, type HistoryStep, type WebViewEvent } from "../../../contract";
import type { Session } from "../../chromium/protocol";
import { ignoreFailure } from "./ignoreFailure";
import { errorName, type LoadFailure, loadFailure } from "./netErrors";

/** Follows what a browser page loads, and moves through the page's history. */
export class Navigation {
  /** The page's address, also after a failed load. The address of a local file begins with "vantre-file:". */
  url = BLANK_PAGE;
  status?: number;
  failure?: LoadFailure;
  isLoading = false;
  /** The next document was requested but hasn't begun to arrive. Until then, the page responds to no command. */
  awaitsServer = false;
  isBusy = false;
  /**
   * The page may have loaded a document before this object listened to it. If so, this reports the load now, and
   * returns true.
   */
  readonly catchUp: () => Promise<boolean>;

  constructor(
    private readonly session: Session,
    mainFrame: string,
    private readonly emit: (event: WebViewEvent) => void,
    withoutKeys: (text: string) => string,
  ) {
    /** the newest request for the page's own document, and its result */
    let request: { id: string; status?: number; error?: string } | undefined;
    const tellBusy = () => {
      const isBusy = this.isLoading || this.awaitsServer;
      if (isBusy !== this.isBusy) emit({ type: "busy", isBusy });
      this.isBusy = isBusy;
    };
    session.on("Network.requestWillBeSent", ({ type, frameId, requestId }) => {
      if (type !== "Document" || frameId !== mainFrame) return;
      request = { id: requestId };
      this.awaitsServer = true;
      tellBusy();
    });
    session.on("Network.responseReceived", ({ requestId, response }) => {
      if (requestId === request?.id) request.status = response.status;
    });
    session.on("Network.loadingFailed", ({ requestId, errorText }) => {
      if (requestId !== request?.id) return;
      request.error = errorName(errorText);
      this.awaitsServer = false;
      tellBusy();
    });
    const arrive = (frame: Protocol.Page.Frame) => {
      if (frame.parentId) return;
      this.awaitsServer = false;
      tellBusy();
      const address = withoutKeys(frame.url + (frame.urlFragment ?? ""));
      this.url = frame.unreachableUrl ? withoutKeys(frame.unreachableUrl) : address;
      this.status = request?.id === frame.loaderId ? request.status : undefined;
      // A missing file is an answer of Vantre's own server, not one of a website with a page to show.
      const isMissingFile = this.status === 404 && address.startsWith("vantre-file:");
      if (frame.unreachableUrl) this.failure = loadFailure(this.url, request?.error ?? "ERR_FAILED");
      else this.failure = isMissingFile ? loadFailure(this.url, "ERR_FILE_NOT_FOUND") : undefined;
      if (this.failure) emit(this.failure);
      emit({ type: "did-navigate", url: isMissingFile ? ERROR_PAGE : address });
      this.reportHistory();
    };
    session.on("Page.frameNavigated", ({ frame }) => arrive(frame));
    this.catchUp = async () => {
      const { frame } = (await session.send("Page.getFrameTree")).frameTree;
      const wasMissed = this.url === BLANK_PAGE && frame.url !== "" && frame.url !== BLANK_PAGE;
      if (wasMissed) arrive(frame);
      return wasMissed;
    };
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId !== mainFrame) return;
      this.url = withoutKeys(url);
      emit({ type: "did-navigate-in-page", url: this.url });
      this.reportHistory();
    });
    session.on("Page.domContentEventFired", () => emit({ type: "dom-ready" }));
    session.on("Page.frameStartedLoading", ({ frameId }) => {
      if (frameId !== mainFrame) return;
      this.isLoading = true;
      tellBusy();
      emit({ type: "loading-started" });
    });
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId !== mainFrame) return;
      this.isLoading = this.awaitsServer = false;
      tellBusy();
      emit({ type: "loading-stopped" });
      // `arrive` has already asked for the history. But the browser may have failed to return it while the
      // new document took over.
      this.reportHistory();
    });
  }

  private async neighbours() {
    const { currentIndex, entries } = await this.session.send("Page.getNavigationHistory");
    const isAfterStart = currentIndex === 1 && entries[0].url === BLANK_PAGE;
    return { back: isAfterStart ? undefined : entries[currentIndex - 1], forward: entries[currentIndex + 1] };
  }

  reportHistory(): void {
    ignoreFailure(
      this.neighbours().then(({ back, forward }) =>
        this.emit({ type: "history", canGoBack: Boolean(back), canGoForward: Boolean(forward) }),
      ),
    );
  }

  /** Returns false if there is no page in that direction. */
  async go(step: HistoryStep): Promise<boolean> {
    if (step === "reload") await this.session.send("Page.reload");
    else if (step === "clear") await this.session.send("Page.resetNavigationHistory");
    else {
      const entry = (await this.neighbours())[step];
      if (!entry) return false;
      await this.session.send("Page.navigateToHistoryEntry", { entryId: entry.id });
    }
    return true;
  }
}
