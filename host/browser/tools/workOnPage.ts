import { ToolError } from "../../agent/tools/tool";
import { endsInTime } from "../../async/endsInTime";
import { endsWithin } from "../../async/linkedAbort";
import { ignoreFailure } from "../pages/ignoreFailure";
import type { WebPage } from "../pages/webPage";

export const TIME_LIMIT_MS = 30_000;
const turns = new WeakMap<WebPage, Promise<unknown>>();

/**
 * Thrown when the page closes or shows a dialog while a tool works on it. If the tool's own click caused this, the
 * click has worked.
 */
export class Interruption extends ToolError {}

function obstacleOf({ isGone, questions: { dialog } }: WebPage): string | undefined {
  if (isGone) return "The page has closed or crashed.";
  if (dialog?.kind === "credentials")
    return `${dialog.site} asks for a name and password. The user can give them in the tab.`;
  if (!dialog) return undefined;
  return `The page shows a dialog (${dialog.kind}): ${JSON.stringify(dialog.message)}. It stands still until BrowserAct answers with "accept" or "dismiss".`;
}

/** Returns the page's address, title and state. The results of the browser tools contain this text. */
export function describePage(page: WebPage): string {
  const { url, status, failure, isLoading } = page.navigation;
  const title = failure ? `failed to load: ${failure.description}` : JSON.stringify(page.title);
  const facts = [
    status && `HTTP ${status}`,
    isLoading && "still loading",
    page.isHung && "not responding: a script keeps it busy",
  ]
    .filter(Boolean)
    .join(", ");
  return [`Page: ${url} ${title}${facts && ` (${facts})`}`, obstacleOf(page)].filter(Boolean).join("\n");
}

/**
 * Tells the model the page's size. If the page is shown as on a phone, this also tells how much smaller it's drawn to
 * fit.
 */
export async function describeSize({ session, size, isHandheld }: WebPage): Promise<string> {
  const shown = `Viewport: ${size.width}×${size.height}`;
  if (!isHandheld) return shown;
  const { clientWidth, scale } = (await session.send("Page.getLayoutMetrics")).cssVisualViewport;
  const fault = `, but the page is ${Math.round(clientWidth)} wide, so it's drawn at ${Math.round(scale * 100)} % of its size`;
  return `${shown}, as on a phone or tablet${scale < 0.99 ? fault : ""}`;
}

/**
 * Waits until all earlier work on the page has ended, then runs `work`. Throws if the page closes, shows a dialog or
 * takes too long.
 */
export function workOnPage<Result>(
  page: WebPage,
  signal: AbortSignal,
  work: () => Promise<Result>,
): Promise<Result> {
  const result = (turns.get(page) ?? Promise.resolve()).then(() => guard(page, signal, work));
  turns.set(
    page,
    result.catch(() => {}),
  );
  return result;
}

async function guard<Result>(
  page: WebPage,
  signal: AbortSignal,
  work: () => Promise<Result>,
): Promise<Result> {
  signal.throwIfAborted();
  if (obstacleOf(page)) throw new ToolError(describePage(page));
  let stop = () => {};
  const interrupted = new Promise<never>((_resolve, reject) => {
    stop = page.on(() => obstacleOf(page) && reject(new Interruption(describePage(page))));
  });
  try {
    const working = endsWithin(0, signal, Promise.race([work(), interrupted]));
    if (await endsInTime(working, TIME_LIMIT_MS)) return await working;
    throw new ToolError(`${await explainSilence(page)}\n${describePage(page)}`);
  } catch (error) {
    if (error instanceof ToolError || signal.aborted) throw error;
    throw new ToolError(page.shared.withoutKeys(`${(error as Error).message}\n${describePage(page)}`));
  } finally {
    stop();
  }
}

async function explainSilence({ session, navigation, pulse }: WebPage): Promise<string> {
  const late = `No answer came within ${TIME_LIMIT_MS / 1000} s.`;
  if (navigation.awaitsServer || (await endsInTime(pulse(), 1000))) return late;
  ignoreFailure(session.send("Runtime.terminateExecution"));
  return `${late} A script kept the page busy, probably in an endless loop, and was ended.`;
}
