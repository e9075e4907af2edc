// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { useDbSettingsStore } from "../context";
import { handleConnect, isValidDbHost } from "./connection";
import { parseCreateTableColumns } from "./parseCreateTableColumns";

// The first case has names that begin like keywords but are lower case. In the second, the
// partition clause has parentheses of its own, so the list must end at the line that starts with
// one.
it.each([
  [
    'CREATE TABLE t (\n  created_at date,\n  checked boolean,\n  key text,\n  "two words" int,\n  CONSTRAINT c CHECK (a)\n);',
    ["created_at", "checked", "key", "two words"],
  ],
  [
    "CREATE TABLE `t` (\n  `a` int,\n  KEY `k` (`a`),\n  FULLTEXT KEY `f` (`a`)\n) ENGINE=InnoDB\n PARTITION BY HASH (`a`)",
    ["a"],
  ],
  ["no table", []],
])("finds the columns of %j", (text, columns) => expect(parseCreateTableColumns(text)).toEqual(columns));

it("tells host names from what can't be one", () => {
  // Only the first three can be hosts. The last is one sign longer than the 253 allowed.
  const hosts = ["LOCALHOST", "256.1.1.1", "db-1.example", "", "5432", "-a", "a-", " a", "a".repeat(254)];
  expect(hosts.filter(isValidDbHost)).toEqual(hosts.slice(0, 3));
});

it("keeps one project's tables out of the next, also those that are still on their way", async () => {
  // Replaced by the promise's `resolve`, so that the test decides when the host answers.
  let answer = (_given: unknown) => {};
  const getDatabaseStructure = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
  vi.stubGlobal("hostAPI", { getDatabaseStructure, setDatabaseSecrets: async () => {} });
  const store = useDbSettingsStore.getState;
  store().setCurrentPath("/one");
  store().setSelectedTables(new Set(["users"]));
  // Not awaited yet. The call runs up to its first `await` at once, so the request is already on
  // its way when the next line switches projects.
  const connecting = handleConnect({ ...store().dbSettings, host: "localhost" });
  store().setCurrentPath("/two");
  answer({ structure: { users: "CREATE TABLE users ()" } });
  await connecting;
  const { dbState, dbStructure, selectedTables, dbSettings } = store();
  expect([dbState, dbStructure, selectedTables.size, dbSettings.host]).toEqual(["disconnected", {}, 0, ""]);
});

it("doesn't blame a corrected host for the failure of the former one", async () => {
  // Collects one `resolve` for each call, in order, so that both attempts can be answered
  // separately.
  const answers: ((given: unknown) => void)[] = [];
  const getDatabaseStructure = () => new Promise((resolve) => answers.push(resolve));
  vi.stubGlobal("hostAPI", { getDatabaseStructure, setDatabaseSecrets: async () => {} });
  const store = useDbSettingsStore.getState;
  const connect = (host: string) => handleConnect({ ...store().dbSettings, host });
  const former = connect("wrong");
  // The form does the same when the user edits the host.
  store().setDbState("disconnected");
  const corrected = connect("right");
  // By now the second attempt has set "connecting" again, so the state alone would let this answer
  // through.
  answers[0]({ error: "No such host." });
  expect([await former, store().dbState]).toEqual([undefined, "connecting"]);
  answers[1]({ structure: { users: "CREATE TABLE users ()" } });
  expect([await corrected, store().dbState]).toEqual(["", "connected"]);
});

it("brings back a project's password once the host has opened the project", async () => {
  // The project that the simulated host has open. It refuses to give secrets for any other.
  let hostsProject = "/kept";
  vi.stubGlobal("hostAPI", {
    setDatabaseSecrets: async () => {},
    getDatabaseSecrets: async (path: string) => {
      if (path !== hostsProject) throw new Error("This isn't the window's project.");
      return { password: "secret" };
    },
  });
  const store = useDbSettingsStore.getState;
  store().setCurrentPath("/kept");
  store().setDbSettings({ ...store().dbSettings, host: "localhost", password: "secret" });
  hostsProject = "/other";
  store().setCurrentPath("/other");
  // The host opens the project only after a timeout, so a request sent right away would be
  // refused. The store gets the promise to know when it can ask.
  const opened = new Promise((resolve) => setTimeout(resolve)).then(() => {
    hostsProject = "/kept";
  });
  store().setCurrentPath("/kept", opened);
  // The password arrives some time after `setCurrentPath` has returned, so the test polls for it.
  await expect.poll(() => store().dbSettings.password).toBe("secret");
});
