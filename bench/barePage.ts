import type { Session } from "../host/chromium/protocol";
import type { Chromium } from "../host/chromium/startChromium";

export type BarePage = ReturnType<typeof barePage>;

/**
 * A page that nobody listens in on. Playwright has the browser copy every frame of a socket to it, which costs
 * more than what is measured when much travels. It also has it note which line made each request, for which the
 * browser reads the whole script once more.
 */
export const openBarePage = async (browser: Chromium, url: string) =>
  barePage(await browser.openPage({ url, width: 1280, height: 800 }));

export function barePage<Page extends Session>(page: Page) {
  async function run(expression: string): Promise<unknown> {
    const answer = await page.send("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    if (answer.exceptionDetails) throw new Error(answer.exceptionDetails.exception?.description);
    return answer.result.value;
  }
  const call = <Input, Result>(inPage: (input: Input) => Result, input: Input) =>
    run(`(${inPage})(${JSON.stringify(input)})`) as Promise<Awaited<Result>>;
  const shows = async (selector: string, text = "") => {
    const look = ([where, what]: string[]) => document.querySelector(where)?.textContent?.includes(what);
    const limit = Date.now() + 120_000;
    // It fails while the page loads.
    while (!(await call(look, [selector, text]).catch(() => false))) {
      if (Date.now() > limit) throw new Error(`${selector} never showed "${text}".`);
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
  };
  return { ...page, run, call, shows };
}

export const railButton = (id: string) => `[data-testid="side-panel-button-${id}"]`;
