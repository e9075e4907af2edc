import { listItems, readSections, untilNextSection } from "./markdownLists";
import {
  comparable,
  isNone,
  joinParts,
  parseWorkingRules,
  renderWorkingRules,
  USER_CONSTRAINTS,
  WORKING_RULES,
  type WorkingRule,
} from "./workingRules";

const LONGEST_RULES = 24_000;

export interface RuleMergeStats {
  /** numbers of rules, as in the next four fields */
  carried: number[];
  added: number[];
  retracted: number[];
  unknownRetracted: number[];
  dropped: number[];
  total: number;
  chars: number;
  legacySeed: boolean;
  strayUserConstraints: number;
}

const plain = (text: string): string => text.replace(/[*_`~]/g, "").trim();

const RETRACTED = /^RETRACTED:?\s*((?:R\d+(?:[\s,&]|and\b)*)+)/i;
const RESTATED = /^R(\d+):\s*\S/i;
/** Matches a line about several rules, such as "R1, R2: …". It's a remark and not a rule. */
const SEVERAL_RULES = /^R\d+(?:\s*(?:,|\/|&|and)\s*R\d+)+\s*:/i;

/** Whether a line only comments on the list, without adding a rule. */
const isRemark = (text: string): boolean =>
  (/carried forward/i.test(text) && /R\d+\s*(?:-|–|—|\.\.|to)\s*R?\d+/i.test(text)) ||
  /rules this content adds/i.test(text) ||
  /^\([^()]*\)$/.test(text);

/** Removes "**R3**: " or "NEW: " from the beginning. Emphasis that continues after the label is kept. */
function withoutLabel(text: string, label: string): string {
  const [whole, opening, closing, after] =
    new RegExp(`^([*_]*)(?:${label})([*_]*):([*_]*)\\s*`, "i").exec(text) ?? [];
  if (whole === undefined) return text;
  return (opening && !closing && !after ? opening : "") + text.slice(whole.length);
}

const withoutNewLabel = (text: string): string => withoutLabel(text, "NEW|ADDED|ADD");

interface Changes {
  retracted: number[];
  restated: WorkingRule[];
  added: string[];
}

function readChanges(bodies: readonly string[][]): Changes {
  const changes: Changes = { retracted: [], restated: [], added: [] };
  const startsItem = (line: string) => RETRACTED.test(plain(line)) || RESTATED.test(plain(line));
  for (const item of bodies.flatMap((body) => listItems(body, startsItem))) {
    const text = plain(item);
    const retracted = RETRACTED.exec(text);
    const restated = RESTATED.exec(text);
    if (isNone(text) || SEVERAL_RULES.test(text)) continue;
    // Only the numbers right after "RETRACTED" count, not those in the reason that follows.
    if (retracted) changes.retracted.push(...(retracted[1].match(/\d+/g) ?? []).map(Number));
    else if (isRemark(text)) continue;
    else if (restated)
      changes.restated.push({ id: Number(restated[1]), text: withoutNewLabel(withoutLabel(item, "R\\d+")) });
    else changes.added.push(withoutNewLabel(item));
  }
  return changes;
}

/**
 * Adds and removes rules as a new summary says. Known rules keep their number and their wording, even if the model
 * changed it.
 */
export function mergeWorkingRules(
  newText: string,
  previousText: string,
): { text: string; stats: RuleMergeStats } {
  const { rules: previous, legacySeed } = parseWorkingRules(previousText);
  const { bodies, rest } = readSections(newText, WORKING_RULES, untilNextSection);
  const stray = readSections(rest, USER_CONSTRAINTS, untilNextSection);
  const changes = readChanges(bodies);

  const known = new Set(previous.map(({ id }) => id));
  const retracted = [...new Set(changes.retracted)];
  const kept = previous.filter(({ id }) => !retracted.includes(id));
  const texts = new Set(kept.map(({ text }) => comparable(text)));
  let lastId = Math.max(0, ...known);
  const fresh: WorkingRule[] = [];
  const unknownRestated = changes.restated.filter(({ id }) => !known.has(id)).map(({ text }) => text);
  for (const text of [...unknownRestated, ...changes.added]) {
    const form = comparable(text);
    if (!form || texts.has(form)) continue;
    texts.add(form);
    fresh.push({ id: ++lastId, text });
  }

  const rules = [...kept, ...fresh];
  const dropped: number[] = [];
  while (rules.length > 1 && renderWorkingRules(rules).length > LONGEST_RULES)
    dropped.push((rules.shift() as WorkingRule).id);
  const rendered = renderWorkingRules(rules);
  return {
    text: joinParts(stray.rest, rendered),
    stats: {
      carried: kept.map(({ id }) => id),
      added: fresh.map(({ id }) => id),
      retracted: retracted.filter((id) => known.has(id)),
      unknownRetracted: retracted.filter((id) => !known.has(id)),
      dropped,
      total: rules.length,
      chars: rendered.length,
      legacySeed,
      strayUserConstraints: stray.bodies.length,
    },
  };
}

export const describeMerge = (stats: RuleMergeStats): string =>
  `[working-rules] ${Object.entries(stats)
    .map(
      ([name, value]) =>
        `${name}=${Array.isArray(value) ? `[${value.map((id) => `R${id}`).join(",")}]` : value}`,
    )
    .join(" ")}`;
