/*
 * Turns a failed MCP server into a written request that an agent can act on. `factsOf` first
 * gathers what the texts need, and the other functions turn these facts into lines. An invalid
 * transport type with an obvious replacement gets a short request about that one field; any other
 * failure gets the general one, with diagnosis, search, fix and verification. Lines that don't
 * apply are left as `false` or `undefined` and dropped only when `buildMcpFixRequest` joins the
 * text.
 */
import { type McpServer, mcpTransportOf, withoutWrittenSecrets } from "../../../contract";
import { quoteAsCode } from "../parts/leaveSettings";

/**
 * Limits the raw error in characters, before the ellipsis is added.
 */
const LONGEST_RAW_ERROR = 2000;
/**
 * `search` recognizes this wording and then leaves out the search for the error, so the two must
 * change together.
 */
const UNKNOWN = "Unknown error";

/**
 * Builders can write `condition && text` in place. An empty string is a real line and stays as a
 * blank one.
 */
type Lines = (string | false | undefined)[];

/** The facts for the request's text, without secrets. */
function factsOf(server: McpServer) {
  const { scope, error, errorDetail, authError, requiresAuth } = server;
  // The summary, host and package hint below all read this cleaned config, not `server.config`.
  const config = withoutWrittenSecrets(server.config);
  const type = mcpTransportOf(config);
  const isProgram = type === "stdio";
  // `canParse` comes first because `new URL` throws on text that isn't a URL. `hostname` leaves
  // out the port and the path.
  const host =
    !isProgram && config.url && URL.canParse(config.url) ? new URL(config.url).hostname : undefined;
  const packageHint = isProgram
    ? config.args?.find((arg) => arg.includes("/") || arg.startsWith("@"))
    : undefined;
  // Lists only the names, never the values. An empty record joins to an empty string, which `||`
  // turns into "(none)".
  const keysOf = (record: object = {}) => Object.keys(record).join(", ") || "(none)";
  const summary = isProgram
    ? [
        `- Command: ${config.command ?? "(not set)"}`,
        `- Args: ${config.args?.join(" ") || "(none)"}`,
        `- Env vars: ${keysOf(config.env)}`,
      ]
    : [`- URL: ${config.url ?? "(not set)"}`, `- Headers: ${keysOf(config.headers)}`];
  // `subject` is what the searches look for: the package if one was found, else the host, else the
  // server's own name. The error fields differ on purpose: `errorText` prefers the sign-in error
  // and `rawError` the detailed one. For a remote server `command` is empty, which the later texts
  // use to choose their wording.
  return {
    name: server.name,
    scope,
    host,
    subject: packageHint ?? host ?? server.name,
    command: isProgram ? (config.command ?? "") : "",
    errorText: authError ?? error ?? UNKNOWN,
    rawError: errorDetail ?? error ?? UNKNOWN,
    usesOAuth: Boolean(requiresAuth || authError),
    configuration: ["**Server Configuration:**", `- Transport: ${type}`, ...summary, `- Scope: ${scope}`],
  };
}

type Facts = ReturnType<typeof factsOf>;

const diagnostics = ({ name }: Facts): Lines => [
  "**Step 1 — Run diagnostics first** (before searching):",
  `Call mcp_server_diagnose({ server_name: "${name}" }) to get instant checks:`,
  "- Whether the command exists on PATH (stdio servers)",
  "- Whether the URL is reachable (http/sse servers)",
  "- Which environment variables are missing",
  "- A suggested fix based on the error pattern",
  "If the diagnosis is conclusive, skip the search and go straight to fixing.",
  "If the diagnosis is inconclusive, proceed with the search strategy below.",
];

function search({ name, subject, host, command, errorText, rawError }: Facts): Lines {
  // A generic error message would make a useless query, so the second search is left out for it;
  // otherwise it uses the first 120 characters of the raw error. The third depends on how the
  // server starts: `npx` and `uvx` look for a standard config, remote servers for their host, and
  // a program such as `node` gets none.
  const searches = [
    `"${subject} MCP server setup" — find the official README / config`,
    !/unknown error|connection failed|click.*fix/i.test(errorText) &&
      `"${subject} ${rawError.slice(0, 120)}" — find GitHub issues or known fixes for this error`,
    command === "npx" || command === "uvx"
      ? `"${subject} mcp.json config npx" — find the standard/current config to compare against`
      : host && `"${name} MCP server ${host} setup" — find connection/auth docs for this endpoint`,
  ];
  // Filtering comes before numbering, so the list has no gaps: if the second search is left out,
  // the third becomes number 2.
  return [
    "**Search strategy** (use SearchWeb — try in order, stop when you have enough to diagnose):",
    ...searches.filter(Boolean).map((line, index) => `${index + 1}. ${line}`),
    `If the error looks like a spawn/PATH issue, also search for how to install the underlying tool (${command || "the command"}).`,
    "Compare the current config against the standard config from search results — the fix is often a wrong package name, missing -y flag, outdated args, or missing env var.",
  ];
}

/**
 * Used only for the `project` scope, where the config can be fixed through the tool or by editing
 * the file.
 */
const fixInProject = ({ name, command, usesOAuth }: Facts): Lines => [
  "This server is defined in .mcp.json at the project root. You have multiple ways to fix it:",
  `- **Config fix (preferred):** Use mcp_server_configure({ server_name: "${name}", action: "update", config: { ...fixed fields... } }) to update the config directly. This works for all scopes.`,
  `- **Config fix (file):** Alternatively, Read .mcp.json → Edit the "${name}" entry → Read back to verify.`,
  `- **Missing tool:** If the command (${command || "e.g. npx, uvx, node"}) is not installed or not on PATH, use Bash to install it (e.g., \`npm install -g <package>\`, \`pip install <package>\`, \`brew install <tool>\`).`,
  "- **Env vars / API keys:** If the fix requires new or corrected env vars, use AskUserQuestion to collect real values, then update via mcp_server_configure or .mcp.json. Never write placeholders.",
  usesOAuth &&
    '- **OAuth issue:** Tell the user to click "Re-authenticate" on the server card in Settings → MCP to start a fresh auth flow.',
];

/**
 * Used for each scope other than `project`. The call names the scope, and no file edit is offered.
 */
const fixInSettings = ({ name, scope, usesOAuth }: Facts): Lines => [
  "This server is stored in app settings (not .mcp.json). Use the mcp_server_configure tool to update it directly:",
  `  mcp_server_configure({ server_name: "${name}", action: "update", config: { ...fixed fields... }, scope: "${scope}" })`,
  "This tool works for all scopes — you do NOT need to tell the user to edit Settings manually.",
  "- **Missing tool:** If the command is not installed, use Bash to install it.",
  "- **Env vars / API keys:** Use AskUserQuestion to collect values, then update via mcp_server_configure with the env field.",
  usesOAuth &&
    '- **OAuth issue:** Tell the user to click "Re-authenticate" on the server card in Settings → MCP.',
];

function generalRequest({ authError, error, errorDetail }: McpServer, facts: Facts): Lines {
  const { name, scope, rawError } = facts;
  // An error of 2,500 characters is cut to its first 2,000 plus an ellipsis, while one of exactly
  // 2,000 stays whole. The result is used only if there is a detailed error that differs from the
  // short one, so that the same text isn't quoted twice.
  const shownError =
    rawError.length > LONGEST_RAW_ERROR ? `${rawError.slice(0, LONGEST_RAW_ERROR)}…` : rawError;
  return [
    `My MCP server "${name}" failed to connect. Help me diagnose and fix this.`,
    "**Error:**",
    quoteAsCode(`${authError ? "Auth Error" : "Error"}: ${facts.errorText}`),
    Boolean(errorDetail) && errorDetail !== error && `**Raw error:**\n${quoteAsCode(shownError)}`,
    ...facts.configuration,
    facts.usesOAuth && "- Requires OAuth: yes",
    ...diagnostics(facts),
    ...search(facts),
    `**Step 2 — Fix the issue (${scope} scope):**`,
    ...(scope === "project" ? fixInProject(facts) : fixInSettings(facts)),
    "**Step 3 — Verify the fix:**",
    `After fixing, call mcp_server_status({ server_name: "${name}" }) to check if the ${scope === "project" ? "app" : "update"} auto-connected.`,
    `If status is "ready", report success. If still "error" or "disconnected", call mcp_server_reconnect({ server_name: "${name}" }) then mcp_server_status again.`,
    "Do NOT tell the user to check Settings — verify it yourself with these tools.",
  ];
}

/**
 * `bad` is the rejected type and `likely` the one deduced from the config. The alternative offered
 * is `sse` if `likely` is `http`, and `http` if it's `stdio`. The suggested call adds a scope
 * except for project servers.
 */
const transportRequest = (
  bad: string,
  likely: string,
  { name, scope, subject, configuration }: Facts,
): Lines => [
  `My MCP server "${name}" failed to connect because the transport type "${bad}" is not valid.`,
  "",
  `**Likely fix:** Based on the current config, "${likely}" is the most likely correct type. If that does not work, try "${likely === "http" ? "sse" : "http"}".`,
  'The three valid types are: "stdio" (for command/args configs), "http" (Streamable HTTP), "sse" (Server-Sent Events).',
  "",
  "**Verify first:** Run one SearchWeb to confirm the correct transport type:",
  `"${subject} MCP server transport type stdio http sse"`,
  `Look for which transport the server uses (stdio, http, or sse). If the search is inconclusive, use "${likely}".`,
  "",
  ...configuration,
  "",
  '**How to fix (only change the "type" field):**',
  `Use mcp_server_configure({ server_name: "${name}", action: "update", config: { type: "${likely}" }${scope === "project" ? "" : `, scope: "${scope}"`} }) to change only the type field.`,
  `Then call mcp_server_status({ server_name: "${name}" }) to verify. If still not "ready", call mcp_server_reconnect then mcp_server_status again.`,
];

/** Writes a request to the agent to find out why a server doesn't start, and to fix it. */
export function buildMcpFixRequest(server: McpServer): string {
  const facts = factsOf(server);
  // The pattern is anchored at the end, so the type must be the last thing in the error. `Unknown
  // transport type: "htp"` gives `htp`; with more text after the closing quote there is no match,
  // and the general request is used.
  const bad = /Unknown transport type[:\s]+["']?([\w-]+)["']?$/i.exec(facts.rawError)?.[1];
  // A command wins over a URL if both are set, and blank text counts as absent. With neither,
  // `likely` is falsy and the general request is used even if the type is known to be bad.
  const likely = server.config.command?.trim() ? "stdio" : server.config.url?.trim() && "http";
  const lines = bad && likely ? transportRequest(bad, likely, facts) : generalRequest(server, facts);
  // Tests the type and not truthiness, because `transportRequest` separates its paragraphs with
  // empty strings that must survive.
  return lines.filter((line) => typeof line === "string").join("\n");
}
