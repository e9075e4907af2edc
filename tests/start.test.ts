/*
 * Starts the program and a browser side by side, checks that the printed address opens a window,
 * and checks that the server answers 403 to requests that don't qualify.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { launchBrowser, makeFolder, openWindow, type RunningVantre, startVantre } from "./support/vantre";

let folder: Awaited<ReturnType<typeof makeFolder>>;
let vantre: RunningVantre;
let browser: Awaited<ReturnType<typeof launchBrowser>>;

beforeAll(async () => {
  folder = await makeFolder();
  [vantre, browser] = await Promise.all([startVantre(folder.path), launchBrowser()]);
});
afterAll(async () => {
  await browser?.close();
  await vantre?.stop();
  await folder?.remove();
});

it("shows a window at the printed address", async () => {
  const page = await openWindow(browser, vantre.address);
  await page.getByText("Vantre").first().waitFor();
});

it("gives nothing to who lacks the secret, names another host or comes from another page", async () => {
  const address = new URL(vantre.address);
  // The first two lack the right path. The last two use the full printed address, so their headers
  // alone must get them refused.
  const refused = [
    fetch(address.origin),
    fetch(`${address.origin}/wrong/index.html`),
    fetch(address, { headers: { Origin: "http://127.0.0.1:9" } }),
    fetch(address, { headers: { "Sec-Fetch-Site": "cross-site" } }),
  ];
  for (const response of await Promise.all(refused)) expect(response.status).toBe(403);
});
