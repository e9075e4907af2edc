import axe from "axe-core";
import type { Page } from "playwright-core";

/** Lesser rules that count too: by them a screen reader's user finds the way round a screen. */
const OUTLINE_RULES = ["landmark-one-main", "page-has-heading-one", "heading-order", "region"];

/** Something that fades in has no colour of its own yet. */
const settle = (page: Page) =>
  page.evaluate(async () => {
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    const ending = document.getAnimations().filter(({ effect, playState }) => {
      return playState === "running" && Number(effect?.getComputedTiming().endTime) < 2000;
    });
    await Promise.allSettled(ending.map(({ finished }) => finished));
  });

/** What keeps somebody from using the page as it stands, one line for each element. */
export async function findBarriers(page: Page, only?: string[]): Promise<string[]> {
  if (!(await page.evaluate(() => "axe" in window))) await page.evaluate(axe.source);
  await settle(page);
  const violations = await page.evaluate(async (runOnly) => {
    const { configure, run } = (window as unknown as { axe: typeof axe }).axe;
    // Like a dialog, a menu or a tooltip floats over the page and is reached from what opened it; a
    // divider lies between two landmarks.
    const regionMatcher =
      "dialog, svg, [role=dialog], [role=alertdialog], [role=menu], [role=tooltip], [role=separator]";
    configure({ checks: [{ id: "region", options: { regionMatcher } }] });
    const found = await run({
      // What a frame shows is an app's or a document's own.
      iframes: false,
      resultTypes: ["violations"],
      ...(runOnly ? { runOnly } : { rules: { "label-content-name-mismatch": { enabled: true } } }),
    });
    return found.violations;
  }, only);
  return violations
    .filter(({ id, impact }) => impact === "serious" || impact === "critical" || OUTLINE_RULES.includes(id))
    .flatMap(({ id, nodes, impact }) =>
      nodes.map(({ html, any, all, none }) => {
        const why = [...any, ...all, ...none][0]?.message;
        return `${id} (${impact}): ${html.slice(0, 200)} (${why})`;
      }),
    );
}
