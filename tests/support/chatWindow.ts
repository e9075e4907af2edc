import type { Browser, Page } from "playwright-core";
import type { StoredPreferences } from "../../contract";
import { addPracticeModel } from "./practiceModel";
import { openTestbed, type Testbed, type TestbedOptions } from "./testbed";
import { openWindow } from "./vantre";

export interface ChatWindow extends Pick<Testbed, "project" | "provider" | "vantre"> {
  page: Page;
  close(): Promise<void>;
}

/** The program in a browser, with a project open and a model that says what the test tells it to. */
export async function openChatWindow(
  browser: Browser,
  preferences?: StoredPreferences,
  env?: TestbedOptions["env"],
  /** of the model, in tokens */
  window?: number,
): Promise<ChatWindow> {
  const testbed = await openTestbed({ opensProject: true, env });
  const { client, project, provider, vantre } = testbed;
  await addPracticeModel(client, window);
  if (preferences) await client.request("store:set", "preferences", preferences);
  client.close();
  const page = await openWindow(browser, vantre.address);
  const close = async () => {
    await page.close();
    await testbed.close();
  };
  return { project, provider, vantre, page, close };
}
