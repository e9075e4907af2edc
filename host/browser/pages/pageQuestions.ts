import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { DialogAnswer, PageDialog, WebViewEvent } from "../../../contract";
import type { Session } from "../../chromium/protocol";
import { cleanFileName } from "./downloads";
import { ignoreFailure } from "./ignoreFailure";
import type { SharedParts } from "./webPage";

/** Returns "" for a local file, which belongs to no site. */
const siteOf = (url: string): string => (/^https?:/.test(url) && URL.canParse(url) ? new URL(url).host : "");

/**
 * A web page can ask the user something with a dialog, a sign-in or a file chooser. The browser has no screen of its
 * own and shows none of these. So they are passed on to the window of Vantre that shows the page.
 */
export class PageQuestions {
  /** The open dialog. The page stands still until it's answered. */
  dialog: PageDialog | null = null;
  private reply?: (answer: DialogAnswer) => Promise<void>;
  private fileField?: { session: Session; backendNodeId?: number };

  constructor(
    private readonly shared: Pick<SharedParts, "transfers" | "withoutKeys">,
    private readonly emit: (event: WebViewEvent) => void,
  ) {}

  follow(session: Session): Promise<unknown> {
    session.on("Page.javascriptDialogOpening", ({ type, url, message, defaultPrompt }) =>
      this.ask(
        {
          kind: type,
          site: siteOf(this.shared.withoutKeys(url)),
          message: message.slice(0, 5000),
          defaultText: defaultPrompt,
        },
        ({ accept, text }) => session.send("Page.handleJavaScriptDialog", { accept, promptText: text }),
      ),
    );
    session.on("Page.javascriptDialogClosed", () => this.forgetDialog());
    session.on("Fetch.authRequired", ({ requestId, authChallenge: { origin, realm } }) =>
      this.ask(
        { kind: "credentials", site: siteOf(origin), message: realm },
        ({ accept, text = "", password = "" }) =>
          session.send("Fetch.continueWithAuth", {
            requestId,
            authChallengeResponse: accept
              ? { response: "ProvideCredentials", username: text, password }
              : { response: "CancelAuth" },
          }),
      ),
    );
    session.on("Page.fileChooserOpened", ({ mode, backendNodeId }) => {
      this.fileField = { session, backendNodeId };
      this.emit({ type: "file-chooser", multiple: mode === "selectMultiple" });
    });
    return Promise.all([
      // To learn that a site wants a password, the host must let the browser pause the page's requests.
      // `guardDocuments` lets them continue.
      session.send("Fetch.enable", { handleAuthRequests: true, patterns: [{ resourceType: "Document" }] }),
      session.send("Page.setInterceptFileChooserDialog", { enabled: true }),
    ]);
  }

  private ask(dialog: PageDialog, reply: (answer: DialogAnswer) => Promise<void>): void {
    // Two frames of the page can ask at the same time. The earlier question is then declined, since its frame would
    // otherwise wait for ever.
    if (this.reply) ignoreFailure(this.reply({ accept: false }));
    this.dialog = dialog;
    this.reply = reply;
    this.emit({ type: "dialog", dialog });
  }

  forgetDialog(): void {
    if (!this.dialog) return;
    this.dialog = null;
    this.reply = undefined;
    this.emit({ type: "dialog", dialog: null });
  }

  async answer(answer: DialogAnswer): Promise<void> {
    const { reply } = this;
    this.forgetDialog();
    await reply?.(answer).catch(() => {});
  }

  /**
   * Gives the page the files that the user has chosen. The page can read them at any time, so they stay on disk until
   * it's closed.
   */
  async giveFiles(given: { name: string; bytes: Uint8Array }[]): Promise<void> {
    if (!this.fileField) return;
    const { session, backendNodeId } = this.fileField;
    const folder = await mkdtemp(join(this.shared.transfers, "files-"));
    void session.ended.then(() => rm(folder, { recursive: true, force: true }));
    const files = await Promise.all(
      given.map(async ({ name, bytes }, index) => {
        await mkdir(join(folder, String(index)));
        const path = join(folder, String(index), cleanFileName(name));
        await writeFile(path, bytes);
        return path;
      }),
    );
    await session.send("DOM.setFileInputFiles", { files, backendNodeId });
  }
}
