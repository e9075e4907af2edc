/*
 * Drives the routines pages in a real browser against a running host, with a practice model whose
 * replies the tests queue in advance. The tests share one browser, while open() gives each of them
 * its own testbed and page and registers their teardown. A reply has to be queued with
 * provider.nextRound before the run that uses it begins. The tests then follow the run on screen
 * through its last-run panel, its viewer and the rail, and use the client for what is easier done
 * or checked at the host.
 */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { addPracticeModel } from "./support/practiceModel";
import { accepted, addRoutine, runToEnd } from "./support/routines";
import { openTestbed, type TestbedOptions } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

/**
 * Options are spread after opensProject, so a caller can override it. onTestFinished works only
 * while a test is running, so this can't be called from a hook. The page closes before the host
 * that it is connected to.
 */
async function open(options?: TestbedOptions) {
  const bed = await openTestbed({ opensProject: true, ...options });
  await addPracticeModel(bed.client);
  const page = await openWindow(browser, bed.vantre.address);
  onTestFinished(async () => {
    await page.close();
    await bed.close();
  });
  await page.getByTestId("side-panel-button-routines").waitFor();
  return { ...bed, page };
}

/**
 * Playwright ignores exact for a regular expression, so /^Morning brief/ also matches a longer
 * button name, while "Delete" matches that whole name alone.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true }).click();

test("a routine is made of a template, run, watched, stopped and read", async () => {
  const { page, provider, client, project } = await open();
  await page.getByTestId("feature-announcement-cta").click();
  await press(page, /^Morning brief/);
  await page.getByText(/^Next: .* · .* · /).waitFor();

  // A schedule that never fires is refused, and the form stays, also after "Back" and a reload.
  await page.getByRole("radio", { name: "Custom" }).click();
  // The expression is well-formed but means midnight on 30 February, a day that no year has. The
  // 29 February used further down comes in leap years, so that one is accepted.
  await page.getByPlaceholder("Cron expression").fill("0 0 30 2 *");
  await page.getByText("Invalid cron expression").waitFor();
  await press(page, "Create routine");
  await page.getByText("Failed to save routine").waitFor();
  await page.getByTestId("routine-editor-back").click();
  await press(page, /^Morning brief/);
  await page.reload();
  // No template is picked after the reload: the editor has to come back by itself for this field
  // to be there.
  await page.getByPlaceholder("Cron expression").fill("0 0 29 2 *");
  await page.getByRole("button", { name: "Permissions" }).press("ArrowDown");
  // End picks the last permission in the list, which the check below expects to be stored as
  // "readonly". The test therefore depends on the order of the options.
  await page.getByRole("listbox").press("End");
  await page.keyboard.press("Enter");
  await press(page, "Create routine");
  await page.getByText("Custom (0 0 29 2 *)").waitFor();
  // toMatchObject wants arrays of equal length, so this also shows that the refused attempt left
  // no routine behind.
  expect(accepted(await client.request("routines:list")).routines).toMatchObject([
    {
      name: "Morning brief",
      permission_mode: "readonly",
      model_preset: expect.stringContaining("practice-large"),
      target_project: project.path,
    },
  ]);

  // The reply stays unfinished, so the run is still going when it is opened and stopped. Its bash
  // block is there to see that no button offers to run it.
  provider.nextRound("Looking at the news.\n\n```bash\nrm -r old\n```\n\nAnd then some more. ", {
    silence: true,
  });
  await press(page, "Run now");
  await page.getByTestId("routine-last-run-open").click();
  // These words stand after the code block, so the block has been received by the time the buttons
  // are counted. count() itself doesn't wait.
  await page.getByTestId("routine-run-viewer").getByText("And then").waitFor();
  // It would run in this window's project, whichever the run's is.
  expect(await page.getByRole("dialog").getByRole("button", { name: /Run$/ }).count()).toBe(0);
  expect(await page.getByTestId("routine-run-viewer-open-in-project").isDisabled()).toBe(true);
  await page.keyboard.press("Escape");
  await page.getByTestId("routine-last-run-stop").click();
  await page.getByText("Stopped by you.").waitFor();

  provider.nextRound("All is **calm** today:\n\n```js\nrest();\n```\n");
  await press(page, "Run now");
  const output = page.getByRole("region", { name: "Final output" });
  await output.locator("strong", { hasText: "calm" }).waitFor();
  await output.filter({ hasText: "rest();" }).waitFor();
  await page.getByTestId("routine-last-run-open").click();
  await page.locator("form").getByText("calm").waitFor();
});

test("a window stands in where no browser starts, and its rail counts the run", async () => {
  const { page, provider, client, project } = await open({
    env: () => ({ VANTRE_BROWSER: "/nowhere/chromium" }),
  });
  await page.getByTestId("feature-announcement-dismiss").click();
  // The first round makes the model write a file, and the second is its answer after the tool's
  // result. The run's list of changed files comes from the first.
  provider.nextRound({
    call: "Write",
    input: { file_path: "digest.md", content: "Calm\n", what: "Write it" },
  });
  provider.nextRound("Done in the window.");
  // The run ends before the routines are opened, so the rail has one unseen run to count.
  const run = await runToEnd(client, await addRoutine(client, { targetProject: project.path }));
  expect(run.status).toBe("done");
  await page.getByText('Routine "Digest" finished successfully.').waitFor();
  await press(page, "Routines, 1 run finished since last viewed");
  await page.getByRole("button", { name: /^Digest, Done/ }).click();
  await page.getByRole("region", { name: "Final output" }).getByText("Done in the window.").waitFor();
  await page.getByText("Changed files: digest.md.").waitFor();
  expect(await page.getByTestId("routines-rail-unread").count()).toBe(0);

  // The rail leads to what has finished, not to the routine that was open last.
  await page.getByRole("tab").first().click();
  provider.nextRound("Done again.");
  const weekly = await addRoutine(client, { name: "Weekly", targetProject: project.path });
  await runToEnd(client, weekly);
  // The count is 1 and not 2, because the Digest run has been looked at since it finished.
  await press(page, "Routines, 1 run finished since last viewed");
  await page.getByRole("button", { name: /^Weekly, Done/ }).waitFor();
  await client.request("routines:delete", weekly);
  await page.getByRole("button", { name: /^Digest, Done/ }).click();

  const question = page.getByRole("alertdialog");
  await press(page, "Delete");
  await question.getByRole("button", { name: "Cancel" }).click();
  // Pressing Delete again works only if Cancel has left the routine in place.
  await press(page, "Delete");
  await question.getByRole("button", { name: "Delete" }).click();
  await page.getByText("No routines yet").waitFor();
});
