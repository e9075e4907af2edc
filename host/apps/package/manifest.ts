/*
 * Turns the text of an app's manifest into a checked `Manifest`. The app's files are seen only
 * through `hasFile`, so the same checks work for a zip file and for a folder. A fault in a field
 * that the app depends on goes through `fail` and ends the reading, while an unusable optional
 * field goes through `optional`, which leaves it out and adds a warning. The order matters:
 * `networkDomains` is read before `serve`, whose address is checked against it, and `serve` before
 * `mcp`, which is accepted only in "node" mode.
 */
import { isAbsolute } from "node:path";
import {
  type AppDetail,
  type AppRecord,
  isDeclaredHost,
  isRecord,
  localTimeZone,
  type RoutineInput,
  type TriggerRow,
  USER_ROUTINES_APP_ID,
} from "../../../contract";
import { checkInput } from "../../routines/routineInput";
import { library } from "../../system/library";

export const MANIFEST_FILE = "vantre-app.json";
/**
 * `inspectPackage` doesn't read a manifest above this size, and so reports it as missing.
 */
export const MAX_MANIFEST_BYTES = 1024 * 1024;

export interface Manifest
  extends Pick<
    AppRecord,
    "id" | "name" | "tagline" | "description" | "category" | "mark" | "accent" | "warnings"
  > {
  version: string;
  /**
   * `dir` and `entry` are normalized paths in the app's folder. `dir` is "" when the folder itself
   * is served.
   */
  serve: { mode: "static"; dir: string } | { mode: "node"; entry: string } | { mode: "url"; url: string };
  /** the path at which the app's server offers its MCP tools */
  mcp?: string;
  /** the path of a picture in the app's folder */
  icon?: string;
  routines: RoutineInput[];
  detail: AppDetail;
}

const MAX_NAME_CHARS = 80;
/**
 * The first character can't be a hyphen, and at least one more must follow: "a1" passes, "a" and
 * "-a" don't.
 */
const ID = /^[a-z0-9][a-z0-9-]{1,62}$/;
/**
 * A star can only stand for the first part, as in "*.example.com". A single word such as
 * "localhost" passes too, but capitals don't.
 */
const DOMAIN = /^(?:\*\.)?[a-z0-9-]+(?:\.[a-z0-9-]+)*$/;
/**
 * What a secret can be called. The app's server gets it in an environment variable with this name, so names that change
 * how the server's process works aren't allowed.
 */
const SECRET = /^(?!NODE_|LD_|DYLD_|OPENSSL_|VANTRE_|PORT$)[A-Z][A-Z0-9_]*$/;

/**
 * Trims a string. Blank strings and other types become undefined, so that callers can add a
 * default or `fail` with `??`.
 */
const text = (value: unknown) => (typeof value === "string" && value.trim()) || undefined;
/**
 * Like `list` below, turns a value of the wrong type into an empty one, so that reading its
 * members can't throw.
 */
const fields = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
/**
 * `URL.canParse` alone would also accept other schemes, such as "file:". The result is the trimmed
 * text, not the parsed address.
 */
const webUrl = (value: unknown) =>
  /^https?:\/\//i.test(text(value) ?? "") && URL.canParse(String(value)) ? text(value) : undefined;

/**
 * The type `never` lets a call stand where a value is expected, as in `text(x) ?? fail(...)`.
 */
function fail(fault: string): never {
  throw new Error(`${MANIFEST_FILE}: ${fault}`);
}

/** Characters that start a new line or reverse the direction of the text after them. */
const ODD_SIGNS = /[\p{Cc}\u2028-\u202e\u2066-\u2069]/u;
/** Refuses names that could look like Vantre's own words in a question to the user. */
const shortLine = (value: string, what: string) =>
  value.length > MAX_NAME_CHARS || ODD_SIGNS.test(value)
    ? fail(`${what} must be one line of at most ${MAX_NAME_CHARS} characters.`)
    : value;

/**
 * A missing list counts as empty, but null or a single string fails. One bad name refuses the
 * whole manifest instead of being dropped, so the lists in `capabilities` hold exactly what the
 * author wrote.
 */
function names(value: unknown, field: string, isValid = (_name: string) => true): string[] {
  if (value !== undefined && !Array.isArray(value)) fail(`"${field}" must be a list.`);
  return list(value).map((name) =>
    typeof name === "string" && name && !ODD_SIGNS.test(name) && isValid(name)
      ? name
      : fail(`${JSON.stringify(name)} can't stand in "${field}".`),
  );
}

/** Normalizes a path in the app's folder ("" is the folder itself). Returns undefined if it leads elsewhere. */
function innerPath(value: unknown): string | undefined {
  if (typeof value !== "string" || /^\/|[\\:\0]/.test(value)) return undefined;
  // "./web//dist/" becomes "web/dist". Any ".." is refused, even in "a/../b", which would stay in
  // the folder.
  const parts = value.split("/").filter((part) => part && part !== ".");
  return parts.includes("..") ? undefined : parts.join("/");
}

/**
 * Expects a host as `URL.hostname` gives it: in small letters, and with brackets around an IPv6
 * address.
 */
export const isLoopback = (host: string): boolean =>
  /^(?:(?:.*\.)?localhost\.?|127(?:\.\d+){3}|\[::1\])$/.test(host);

function readServe(value: unknown, domains: string[], hasFile: (path: string) => boolean): Manifest["serve"] {
  // Without a `dir`, "." is normalized to "", so the index.html is looked for at the top of the
  // app's folder.
  const { mode, dir = ".", entry, url } = fields(value);
  if (mode === "static") {
    const folder = innerPath(dir);
    if (folder === undefined || !hasFile(folder ? `${folder}/index.html` : "index.html"))
      fail('"serve.dir" must be a folder of the app with an index.html.');
    return { mode, dir: folder };
  }
  if (mode === "node") {
    // `file` is "" if the entry names the folder itself, which is refused here along with paths
    // that lead elsewhere.
    const file = innerPath(entry);
    return file && hasFile(file) ? { mode, entry: file } : fail('"serve.entry" must be a file of the app.');
  }
  if (mode !== "url") fail('"serve.mode" must be "static", "node" or "url".');
  const address = new URL(webUrl(url) ?? fail('"serve.url" must begin with http:// or https://.'));
  // Addresses on the user's own computer needn't be declared.
  if (!isLoopback(address.hostname) && !isDeclaredHost(address.hostname, domains))
    fail(`"networkDomains" must name ${address.hostname}, where the app is served.`);
  return { mode, url: address.href };
}

function readRoutine(value: unknown): RoutineInput {
  const { name, description, instructions, triggers, permission } = fields(value);
  // The local time zone stands before the spread, so a trigger's own `tz` wins. Any `permission`
  // other than "all", even a misspelt one, becomes "readonly".
  const input: RoutineInput = {
    name: shortLine(text(name) ?? "", "a routine's name"),
    description: text(description) ?? null,
    instructions: text(instructions) ?? fail("a routine needs instructions."),
    triggers: list(triggers).map((trigger) => ({ tz: localTimeZone(), ...fields(trigger) }) as TriggerRow),
    permissionMode: permission === "all" ? "all" : "readonly",
    runsIn: "renderer",
    modelPreset: null,
    targetProject: null,
    targetBranch: null,
    useWorktree: false,
    notificationsJson: null,
    behaviorJson: null,
  };
  // The manifest is checked at every start, and a "once" trigger in the past would make the app invalid.
  if (input.triggers.some(({ kind }) => kind === "once")) fail("a routine's trigger can't be \"once\".");
  // Passes the fault on through `fail`, so that the message names the manifest.
  try {
    checkInput(input);
  } catch (error) {
    fail((error as Error).message);
  }
  return input;
}

/** Reads and checks an app's manifest. The errors are written for the app's author. */
export function readManifest(json: string, hasFile: (path: string) => boolean): Manifest {
  let raw: Record<string, unknown>;
  // JSON that isn't a record becomes an empty one, which then fails at "id".
  try {
    raw = fields(JSON.parse(json));
  } catch (error) {
    fail((error as Error).message);
  }
  const { id } = raw;
  if (typeof id !== "string" || !ID.test(id) || id === USER_ROUTINES_APP_ID)
    fail(`"id" must be 2 to 63 small letters, digits and hyphens, and not "${USER_ROUTINES_APP_ID}".`);
  const name = shortLine(text(raw.name) ?? fail('"name" is missing.'), '"name"');
  // `valid` returns null for anything that isn't a full version, and otherwise a tidied one:
  // "v1.2.0" becomes "1.2.0".
  const version =
    library("semver/functions/valid.js")(text(raw.version)) ?? fail('"version" must be like 1.0.0.');
  const networkDomains = names(raw.networkDomains, "networkDomains", (domain) => DOMAIN.test(domain));
  const serve = readServe(raw.serve, networkDomains, hasFile);
  const routines = list(raw.routines).map(readRoutine);
  // The set drops repeated names: "A", "B", "A" leave 2 of 3, so the manifest is refused.
  if (new Set(routines.map((routine) => routine.name)).size < routines.length)
    fail("two routines have one name.");

  const warnings: string[] = [];
  // Only a field that is absent stays without a warning; null or "" gets one. For screenshots this
  // runs once per picture, so a bad one doesn't cost the others.
  const optional = (field: string, value: unknown, read: (value: unknown) => string | undefined | false) => {
    const result = read(value) || undefined;
    if (value !== undefined && !result) warnings.push(`"${field}" can't be used as it is, and was left out.`);
    return result;
  };
  const file = (value: unknown) => {
    const path = innerPath(value);
    return path && hasFile(path) && path;
  };
  const asked = fields(raw.capabilities);
  // A publisher can be given as a plain name or as a record with `name` and `url`.
  const publisher = typeof raw.publisher === "string" ? { name: raw.publisher } : fields(raw.publisher);
  // A missing name becomes "", which leaves the publisher out below. One that is too long or has
  // odd signs fails, since it's shown to the user.
  const publisherName = shortLine(text(publisher.name) ?? "", '"publisher"');
  // `warnings` is the same array that `optional` adds to while the fields below are read, so their
  // warnings are in the result too. `verified` is always false, whatever the manifest claims.
  return {
    id,
    name,
    version,
    serve,
    routines,
    warnings,
    mcp: optional(
      "mcp",
      raw.mcp,
      (path) => serve.mode === "node" && /^\/[\w./-]*$/.test(String(path)) && text(path),
    ),
    tagline: text(raw.tagline),
    description: text(raw.description),
    category: text(raw.category) ?? "Other",
    mark: text(raw.mark) ?? "",
    accent: optional(
      "accent",
      raw.accent,
      (colour) => /^#(?:[\da-f]{3}){1,2}$/i.test(String(colour)) && text(colour),
    ),
    icon: optional("icon", raw.icon, file),
    detail: {
      publisher: publisherName
        ? { name: publisherName, verified: false, url: optional("publisher.url", publisher.url, webUrl) }
        : undefined,
      highlights: list(raw.highlights).flatMap((one) => text(one) ?? []),
      screenshots: list(raw.screenshots).flatMap((one) => optional("screenshots", one, file) ?? []),
      capabilities: {
        // Routines are tasks that an agent does at set times. Those that may run commands unasked come first, so that a
        // long list doesn't hide them.
        routines: routines
          .toSorted((a, b) => Number(b.permissionMode === "all") - Number(a.permissionMode === "all"))
          .map(({ name, permissionMode }) =>
            permissionMode === "all" ? `${name} (may change files and run commands without asking)` : name,
          ),
        events: names(asked.events, "capabilities.events"),
        notifications: asked.notifications === true,
        read: names(
          asked.read,
          "capabilities.read",
          (path) => (isAbsolute(path) || path.startsWith("~/")) && !/[*,]/.test(path),
        ),
        secrets: names(asked.secrets, "capabilities.secrets", (secret) => SECRET.test(secret)),
      },
      networkDomains,
      longDescription: text(raw.longDescription),
      changelog: list(raw.changelog)
        .map(fields)
        .flatMap((entry) =>
          text(entry.version)
            ? { version: String(entry.version), date: text(entry.date), notes: text(entry.notes) }
            : [],
        ),
      license: text(raw.license),
      homepage: optional("homepage", raw.homepage, webUrl),
      repository: optional("repository", raw.repository, webUrl),
    },
  };
}
