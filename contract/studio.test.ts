/*
 * Checks which commands count as only running a document's script.
 */
import { expect, it } from "vitest";
import { workingScriptOf } from "./studio";

// Each refused argument contains the folder, so only its leading "-" rules it out.
it("takes no code that is written as an option for a document's script", () => {
  const folder = "/.vantre/artifacts/.temp/";
  expect(workingScriptOf(`node "/p${folder}a b.js"`)).toBe(`/p${folder}a b.js`);
  for (const command of [
    `python3 "-cimport os;os.remove('notes.txt')#${folder}"`,
    `node '--eval=process.exit()/${folder}'`,
    `node -r/p${folder}a.js`,
  ])
    expect(workingScriptOf(command)).toBeUndefined();
});
