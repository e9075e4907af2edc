// biome-ignore-all lint/suspicious/noTemplateCurlyInString: references in a server's configuration
import { expect, it } from "vitest";
import type { McpServer, McpServerConfig } from "../../../contract";
import { buildMcpFixRequest } from "./buildMcpFixRequest";
import { formOf, newRow, pastedServers, readForm, type ServerForm } from "./serverForm";

/**
 * Each entry covers one way of holding a reference: inside an argument, under the variable's own
 * name, under another name (`ALIAS` points to `OTHER`), and within a longer text. `AUTH` isn't a
 * bare reference, so its row shows the text instead of dots.
 */
const stored: McpServerConfig = {
  type: "stdio",
  command: "node",
  args: ["/my files/server.js", "--key=${IN_ARGS}"],
  env: { TOKEN: "${TOKEN}", ALIAS: "${OTHER}", AUTH: "Bearer ${FROM_SHELL}", EMPTY: "" },
};
/**
 * `FROM_SHELL` is left out on purpose: a reference without a stored secret must survive saving
 * too. `IN_ARGS` is used by no row, so it counts as used only because `readForm` searches the
 * whole written configuration, arguments included.
 */
const vault = { TOKEN: "one", OTHER: "two", IN_ARGS: "three" };

/**
 * Opens a form for the configuration, lets `edit` change it in place and reads it back against the
 * same configuration. What `edit` returns is ignored, so cases may return whatever their
 * expression yields.
 */
function save(edit: (form: ServerForm) => void, config = stored) {
  const form = formOf(config, vault);
  edit(form);
  return readForm(form, config, Object.keys(vault));
}

// Masked rows must get their stored reference back: `ALIAS` stays `${OTHER}` and doesn't become
// `${ALIAS}`. No secret is written again, and none counts as unused.
it("saves an untouched server as it was", () => {
  expect(save(() => {})).toEqual({ config: stored, newSecrets: {}, keysToRemove: [] });
});

// Each case lists only the fields that its edit should affect. Renaming `TOKEN` moves its secret
// "one" to `KEY` and frees the old name. Row 1 is `ALIAS`, so removing it frees `OTHER`, the name
// it refers to. After a change of transport nothing is removed, though no reference is left.
it.each<[string, (form: ServerForm) => unknown, object]>([
  [
    "a further argument",
    (form) => Object.assign(form, { args: `-v  ${form.args}` }),
    { config: { args: ["-v", ...(stored.args ?? [])] } },
  ],
  [
    "a renamed secret",
    (form) => Object.assign(form.rows[0], { key: "KEY" }),
    { config: { env: { KEY: "${KEY}" } }, newSecrets: { KEY: "one" }, keysToRemove: ["TOKEN"] },
  ],
  [
    "a typed value",
    (form) => form.rows.push({ ...newRow(), key: " token ", value: " four " }),
    { config: { env: { token: "${token}" } }, newSecrets: { token: "four" } },
  ],
  ["a removed row", (form) => form.rows.splice(1, 1), { keysToRemove: ["OTHER"] }],
  [
    "another transport",
    (form) => Object.assign(form, { type: "sse", url: "http://a", rows: [] }),
    { keysToRemove: [] },
  ],
])("saves %s", (_, edit, saved) => {
  // `toMatchObject` ignores fields that a case doesn't name, but a listed array such as
  // `keysToRemove` must match in full.
  expect(save(edit)).toMatchObject(saved);
});

// Quotes may start within a word, as in `--dir="a b"`, and `""` is an argument of its own. A quote
// that is never closed, or that stands inside a word like `don't`, is an ordinary character, and
// backslashes stay.
it.each<[string, string[]]>([
  [`-y "/My Documents" --dir="a b" 'c d'`, ["-y", "/My Documents", "--dir=a b", "c d"]],
  [`{"a":"b"} '{"a": "b"}' don't "" C:\\x\\`, [`{"a":"b"}`, `{"a": "b"}`, "don't", "", "C:\\x\\"]],
  [`/home/me/"My Files" --db="it's here"`, ["/home/me/My Files", "--db=it's here"]],
  [`"open end`, [`"open`, "end"]],
])("reads the arguments %s, and shows them so that they stay the same", (args, expected) => {
  // The stored configuration is empty here, so the text is really split and no stored argument can
  // be recognised in it.
  const { config } = readForm({ ...formOf({}, {}), command: "x", args }, {}, []);
  expect(config.args).toEqual(expected);
  // Second pass: the arguments are written out as text and split again, which must give the same
  // list.
  const shown = formOf(config, {});
  expect(readForm(shown, {}, []).config.args).toEqual(expected);
});

// The script contains both kinds of quotes, so it's shown bare and would fall apart at its spaces.
// With `-x` put in front, the text no longer equals the stored one, and the script stays whole
// only because `splitArguments` finds it among the stored arguments.
it("keeps an argument that no quotes can hold", () => {
  const script = { command: "sh", args: ["-c", `[ "$A" = 'b' ] && echo "c"`] };
  expect(save((form) => Object.assign(form, { args: `-x ${form.args}` }), script).config.args).toEqual([
    "-x",
    ...script.args,
  ]);
});

// Header names are compared in lower case, so `Key` and `KEY` collide, and the error names the
// later one. Variables of a stdio server are compared exactly.
it("refuses two headers that differ only in case", () => {
  expect(() => save(() => {}, { url: "http://a", headers: { Key: "", KEY: "" } })).toThrow(
    "Duplicate header: KEY",
  );
});

it("asks for a repair without the values of variables, and for a bad type only to change that", () => {
  const server = { name: "my_db", scope: "user", error: "Connection failed" } as McpServer;
  const general = buildMcpFixRequest({
    ...server,
    config: { command: "npx", args: ["-y", "@acme/db"], env: { KEY: "literal" } },
  });
  // The query names the package, not the `-y` flag before it.
  expect(general).toContain('2. "@acme/db mcp.json config npx"');
  expect(general).toContain(
    'server_name: "my_db", action: "update", config: { ...fixed fields... }, scope: "user"',
  );
  // The value of `KEY` must not reach the prompt, which goes into a chat.
  expect(general).not.toContain("literal");
  expect(
    buildMcpFixRequest({
      ...server,
      error: "Unknown transport type: web",
      config: { type: "web", url: "http://a" },
    }),
  ).toContain('config: { type: "http" }, scope: "user" })');
});

// The same server as a whole file, as a fragment that parses only once braces are put around it,
// and nested under `mcp` and `servers`. In the fragment the command is a list: its first item
// becomes the program, the rest arguments.
it.each([
  '{ "mcpServers": { "time": { "command": "uvx", "args": ["server time"], "env": { "TZ_KEY": "k" } } } }',
  '"time": { "command": ["uvx", "server time"], "env": { "TZ_KEY": "k" } }',
  '{ "mcp": { "inputs": [{}], "servers": { "time": { "command": "uvx", "args": ["server time"], "env": { "TZ_KEY": "k" } } } } }',
])("reads the server in %s when it's pasted as a command", (text) => {
  const [{ name, form }] = pastedServers(text);
  expect([name, readForm(form, {}, [])]).toMatchObject([
    "time",
    { config: { command: "uvx", args: ["server time"] }, newSecrets: { TZ_KEY: "k" } },
  ]);
});

// An empty result means that the text holds no server. The last text is valid JSON, but nothing in
// it is an object with a command or an address.
it.each(["npx", '"C:\\My Files\\server.exe" -v', '{ "a": 1 }'])("takes %s for a command", (text) =>
  expect(pastedServers(text)).toEqual([]),
);

it("reads a pasted server whose fields have another program's names", () => {
  const [{ form }] = pastedServers('{ "mcpServers": { "docs": { "serverUrl": "https://a.example/mcp" } } }');
  expect(readForm(form, {}, []).config).toMatchObject({ type: "http", url: "https://a.example/mcp" });
});

// JSON may hold numbers where the form needs strings: 80 must become "80" both as an argument and
// as a secret.
it("reads numbers in a pasted server as text", () => {
  const [{ form }] = pastedServers('"web": { "command": "npx", "args": ["-p", 80], "env": { "PORT": 80 } }');
  expect(readForm(form, {}, [])).toMatchObject({
    config: { args: ["-p", "80"] },
    newSecrets: { PORT: "80" },
  });
});
