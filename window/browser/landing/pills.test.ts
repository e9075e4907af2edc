// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { i18n } from "../../i18n";
import { buildLandingPills } from "./pills";

const ports = (...ports: number[]) => ports.map((port) => `http://localhost:${port}`);
const tries = (...ports: number[]) => ports.map((port) => `Try port ${port}`);

// Each row has the error code or null, the failed address, the addresses open in other tabs and
// the first labels expected. In the second row 5173 has failed and 3000 is open, so the
// suggestions begin at 8080.
it.each([
  [null, "", ports(3000, 5173), ["Open localhost:8080"]],
  [-102, "http://localhost:5173/", ports(3000), tries(8080, 4200, 3001)],
  [-102, "http://localhost:3000/", ports(5173, 8080, 4200, 3001, 5174, 8000), []],
  [
    -105,
    "https://a-very-long-host-name.test/",
    [],
    ["Check URL for typos", "Search for a-very-long-host-...", ...tries(3000)],
  ],
  [-207, "https://localhost:3000/", [], ["Try http:// instead", ...tries(5173, 8080)]],
  [-207, "http://localhost:3000/", [], tries(5173, 8080, 4200)],
])("suggests for error %s at %s", (code, failedUrl, openUrls, expected) => {
  const error = code === null ? null : { code, description: "" };
  const labels = buildLandingPills({ error, failedUrl, openUrls }, i18n.t).map(({ label }) => label);
  // Compares one label more than the row lists, so the screenshot has to follow directly. Labels
  // after it, as in the row without an error, aren't checked.
  expect(labels.slice(0, expected.length + 1)).toEqual([...expected, "Take a screenshot"]);
});
