const DEFAULT_NAME = "Vtr";
const LONGEST_NAME = 40;
// biome-ignore lint/suspicious/noControlCharactersInRegex: such a value isn't a name
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f]/;

let name: Promise<string> | undefined;

/** The name that the user gave the assistant. A new one takes effect in the next window. */
export function loadCompanionName(): Promise<string> {
  name ??= readCompanionName();
  return name;
}

async function readCompanionName(): Promise<string> {
  try {
    const facts = await window.profileAPI.getFactsByKey("preference.companion_name");
    return facts.map(({ value }) => toName(value)).find(Boolean) ?? DEFAULT_NAME;
  } catch {
    return DEFAULT_NAME;
  }
}

function toName(value: unknown): string | undefined {
  if (typeof value !== "string" || CONTROL_CHARACTERS.test(value)) return undefined;
  const text = value.replace(/\s+/g, " ").trim();
  return text.length <= LONGEST_NAME ? text : undefined;
}
