// biome-ignore-all lint/suspicious/noTemplateCurlyInString: references in a server's configuration
import { expect, it } from "vitest";
import { faultOf, fillConfig } from "./fillConfig";
import { readConfig } from "./serverEntry";

/**
 * Both helpers return plain objects, so a row can spread them among other fields, such as `type`
 * or `tools`.
 */
const npx = (...args: string[]) => ({ command: "npx", args });
const at = (url: string) => ({ url });

/** Entries from the READMEs of servers, and how each server is then reached. */
it.each<[entry: object, reached: string]>([
  [npx("-y", "@modelcontextprotocol/server-filesystem", "/My Documents"), "stdio npx"],
  [{ type: "stdio", ...npx("@playwright/mcp@latest"), disabled: false, autoApprove: [] }, "stdio npx"],
  [
    { command: "docker", args: ["run", "-i", "--rm", "-e", "TOKEN"], env: { TOKEN: "<YOUR_TOKEN>" } },
    "stdio docker",
  ],
  [{ type: "local", ...npx("-y", "x"), tools: ["*"] }, "stdio npx"],
  [{ command: "uvx", args: ["postgres-mcp"], env: { PORT: 5432, URI: "${env:HOME}" } }, "stdio uvx"],
  [at("https://mcp.example/mcp"), "http https://mcp.example/mcp"],
  [at("https://mcp.example/v1/sse"), "sse https://mcp.example/v1/sse"],
  [{ type: "http", ...at("https://mcp.example/") }, "http https://mcp.example/"],
  [{ type: "streamable-http", ...at("https://mcp.example") }, "http https://mcp.example"],
  [{ type: "streamableHttp", ...at("https://mcp.example/sse") }, "http https://mcp.example/sse"],
  [{ type: "remote", enabled: true, ...at("https://mcp.example") }, "http https://mcp.example"],
  [{ transport: "sse", ...at("https://mcp.example") }, "sse https://mcp.example"],
  [{ serverUrl: "https://mcp.example" }, "http https://mcp.example"],
  [{ httpUrl: "https://mcp.example", timeout: 5000 }, "http https://mcp.example"],
  [
    { ...at("https://mcp.example"), headers: { Authorization: "Bearer ${input:pat}" } },
    'No secret or environment variable is set for pat. "Edit" takes the value.',
  ],
  [{ type: "local", command: ["npx", "-y", "x"] }, "stdio npx"],
  [{ command: ["serve-notes"] }, "stdio serve-notes"],
  [{ command: 'docker run -v "/My Files:/data" x', args: ["y"] }, "stdio docker"],
  [{ command: "/My Programs/server" }, "stdio /My Programs/server"],
  [{ command: ["npx", {}] }, '"command" must be a text.'],
  [{ type: "grpc", ...at("https://mcp.example") }, "Unknown transport type: grpc"],
])("reaches the server of %j", (entry, reached) => {
  const read = readConfig(entry);
  // `readConfig` gives no `project`, which `fillConfig` needs for `${workspaceFolder}`, so null is
  // added. There are no secrets and `HOME` is the only variable: `${env:HOME}` gets a value, while
  // `${input:pat}` ends up in `missing`.
  const filled = fillConfig({ ...read, project: null }, {}, { HOME: "/home/me" });
  const { type, command, url } = filled.config;
  // A fault comes first, so a row with a broken entry expects the message instead of a transport.
  // Otherwise the filled config has either a `command` or a `url`, never both, and `??` picks the
  // one that exists.
  expect(faultOf(read, filled) ?? `${type} ${command ?? url}`).toBe(reached);
});

it("finds a variable of Windows, whatever the case of its name", () => {
  // Behaves like `process.env` on Windows, so the test gives the same result on every platform.
  const variables = new Proxy<NodeJS.ProcessEnv>(
    { Path: "C:\\Tools" },
    {
      // The key of a property can also be a symbol, which has no `toLowerCase`, hence
      // `String(name)`.
      get: (all, name) =>
        Object.entries(all).find(([one]) => one.toLowerCase() === String(name).toLowerCase())?.[1],
    },
  );
  // The variable is stored as `Path` but asked for as `PATH`. If `fillConfig` copied the
  // variables, the copy would have only `Path`: `PATH` would be reported as missing and the value
  // would end after `C:\Mine;`.
  const config = { command: "serve", env: { PATH: "C:\\Mine;${PATH}" } };
  const filled = fillConfig({ config, project: null }, {}, variables);
  expect(filled).toMatchObject({ missing: [], config: { env: { PATH: "C:\\Mine;C:\\Tools" } } });
});
