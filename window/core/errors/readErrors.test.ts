/*
 * Checks that a text built by `hostText` loses its IPC prefix and comes out in German with the
 * folder in it, while another error text stays as it is.
 */
import { expect, test } from "vitest";
import { hostText } from "../../../contract";
import { showLanguage } from "../../i18n";
import { getHostErrorMessage } from "./readErrors";

test("says in the user's language that a project's folder is gone", async () => {
  await showLanguage("de");
  const error = new Error(
    `Error invoking remote method 'x': Error: ${hostText("projectGone", { folder: "/the/project" })}`,
  );
  expect(getHostErrorMessage(error)).toMatch(/^Der Projektordner \/the\/project ist nicht mehr da\./);
  expect(getHostErrorMessage("EACCES: '/the/project'")).toBe("EACCES: '/the/project'");
});
