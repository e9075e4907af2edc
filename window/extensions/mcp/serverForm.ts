import {
  envReference,
  firstArgument,
  holdsEnvReference,
  isEnvReference,
  isRecord,
  MCP_FIELDS_ELSEWHERE,
  type McpServerConfig,
  type McpTransport,
  mcpTransportOf,
  parseJson,
  SECRET_MASK,
} from "../../../contract";
import { i18n } from "../../i18n";

export const TRANSPORTS = ["stdio", "http", "sse"] as const;

/** An environment variable or a header. */
export interface ValueRow {
  id: string;
  key: string;
  value: string;
  /** the row as it stands in the stored configuration */
  stored?: { key: string; value: string };
  /** the secret that is shown as dots */
  secret?: string;
}

export interface ServerForm {
  type: McpTransport;
  command: string;
  args: string;
  url: string;
  /** the environment variables of a program, or the headers for an address */
  rows: ValueRow[];
}

export const newRow = (): ValueRow => ({ id: crypto.randomUUID(), key: "", value: "" });

export function formOf(config: McpServerConfig, vault: Record<string, string>): ServerForm {
  const type =
    TRANSPORTS.find((one) => one === mcpTransportOf(config)) ?? (config.command ? "stdio" : "http");
  const rows = Object.entries((type === "stdio" ? config.env : config.headers) ?? {}).map(([key, value]) => {
    const [, secret] = Object.entries(vault).find(([name]) => envReference(name) === value.trim()) ?? [];
    return {
      ...newRow(),
      key,
      value: secret === undefined ? value : SECRET_MASK,
      stored: { key, value },
      secret,
    };
  });
  return {
    type,
    command: config.command ?? "",
    args: typedArguments(config.args),
    url: config.url ?? "",
    rows,
  };
}

export interface PastedServer {
  name: string;
  form: ServerForm;
}

/** Finds the servers in a pasted text: many READMEs show them as JSON for a configuration file. */
export function pastedServers(text: string): PastedServer[] {
  const whole = [text, `{${text}}`].map(parseJson).find(isRecord);
  const settings = isRecord(whole?.mcp) ? whole.mcp : whole;
  const lists = [settings?.mcpServers, settings?.servers, whole, { "": whole }].filter(isRecord);
  return (
    lists
      .map((list) =>
        Object.entries(list)
          .flatMap(([name, entry]) => (isRecord(entry) ? { name, config: withOurNames(entry) } : []))
          .filter(({ config }) => config.command || config.url),
      )
      .find((servers) => servers.length > 0) ?? []
  ).map(({ name, config }) => ({ name, form: pastedForm(config) }));
}

const withOurNames = (entry: object): McpServerConfig =>
  Object.fromEntries(
    Object.entries(entry).map(([name, value]) => [MCP_FIELDS_ELSEWHERE[name] ?? name, value]),
  );

function pastedForm({ command, args = [], ...others }: McpServerConfig): ServerForm {
  const [program, ...more] = [command].flat();
  const form = formOf({ ...others, command: program, args: [...more, ...args].map(String) }, {});
  return { ...form, rows: form.rows.map(({ id, key, value }) => ({ id, key, value: String(value) })) };
}

/** Whether saving stores the row's value as a secret. */
export function becomesSecret({ key, value: typed, stored }: ValueRow): boolean {
  const value = typed.trim();
  const isKept =
    value === SECRET_MASK || isEnvReference(value) || (typed === stored?.value && holdsEnvReference(value));
  return key.trim() !== "" && value !== "" && !isKept;
}

/**
 * Typed values are never written to the configuration, which gets only a reference. The value is stored as a secret.
 */
function buildConfigEntries(rows: ValueRow[], caseInsensitive: boolean) {
  const configEntries: Record<string, string> = {};
  const newSecrets: Record<string, string> = {};
  const seenKeys = new Set<string>();
  for (const row of rows) {
    const [key, value] = [row.key.trim(), row.value.trim()];
    if (!key) continue;
    const seen = caseInsensitive ? key.toLowerCase() : key;
    if (seenKeys.has(seen)) return { configEntries, newSecrets, duplicateKey: key };
    seenKeys.add(seen);
    const isMasked = value === SECRET_MASK;
    // If a masked row was renamed, its secret is stored under the new name.
    const secret = becomesSecret(row) ? value : isMasked && key !== row.stored?.key ? row.secret : undefined;
    if (secret !== undefined) newSecrets[key] = secret;
    configEntries[key] =
      secret !== undefined ? envReference(key) : isMasked ? (row.stored?.value ?? envReference(key)) : value;
  }
  return { configEntries, newSecrets };
}

/** Writes an argument as the user would type it, in quotes if necessary. If no quotes work, it's written unchanged. */
const typedArgument = (argument: string): string =>
  [argument, `"${argument}"`, `'${argument}'`].find((typed) => {
    const first = firstArgument(typed);
    return first.argument === argument && first.typed === typed && typed !== "";
  }) ?? argument;

const typedArguments = (args: string[] = []): string => args.map(typedArgument).join(" ");

/** Splits the text at spaces outside quotes. Stored arguments that are still in the text aren't split. */
function splitArguments(text: string, stored: string[] = []): string[] {
  if (text === typedArguments(stored)) return stored;
  const whole = stored
    .map((argument) => ({ argument, typed: typedArgument(argument) }))
    .filter(({ typed }) => /\S\s+\S/.test(typed))
    .sort((a, b) => b.typed.length - a.typed.length);
  const args: string[] = [];
  for (let rest = text.trim(); rest; ) {
    const { argument, typed } =
      whole.find((one) => `${rest} `.startsWith(`${one.typed} `)) ?? firstArgument(rest);
    args.push(argument);
    rest = rest.slice(typed.length).trimStart();
  }
  return args;
}

/** Returns what to save for the form. Throws if the user must correct something first. */
export function readForm(form: ServerForm, stored: McpServerConfig, vaultKeys: string[]) {
  const { type } = form;
  const [command, url] = [form.command.trim(), form.url.trim()];
  if (type === "stdio" && !command) throw new Error(i18n.t("settings:mcp.dialog.errors.commandRequired"));
  if (type !== "stdio" && !url) throw new Error(i18n.t("settings:mcp.dialog.errors.urlRequired", { type }));
  const { configEntries, newSecrets, duplicateKey: key } = buildConfigEntries(form.rows, type !== "stdio");
  if (key)
    throw new Error(
      i18n.t(`settings:mcpServerDialog.${type === "stdio" ? "duplicateEnvVar" : "duplicateHeader"}`, { key }),
    );

  const args = splitArguments(form.args, stored.args);
  const config: McpServerConfig =
    type === "stdio"
      ? { type, command, ...(args.length > 0 && { args }), env: configEntries }
      : { type, url, headers: configEntries };
  const written = JSON.stringify([config, newSecrets]);
  const isUsed = (name: string) => written.includes(envReference(name)) || written.includes(`\${${name}:-`);
  const keysToRemove = type === mcpTransportOf(stored) ? vaultKeys.filter((name) => !isUsed(name)) : [];
  return { config, newSecrets, keysToRemove };
}
