/*
 * Checks both ways to a draft: the heuristic one from a typed sentence, and the reading of a
 * model's reply with its fallbacks.
 */
import { expect, test } from "vitest";
import { draftRoutineHeuristically } from "./draftRoutineHeuristically";
import { readDraft } from "./draftRoutineWithModel";

// The first text has just six words, so name and sentence are equal and the description is null.
// The third name ends at the comma, while its description runs to the full stop.
test.each([
  [
    "Check my suppliers' prices every Monday",
    { name: "Check my suppliers' prices every Monday", description: null, triggers: [{ kind: "weekly" }] },
  ],
  [
    "tell me what is due in the next two weeks",
    { name: "Tell me what is due in", triggers: [{ kind: "daily", params: { time: "09:00" } }] },
  ],
  [
    "Tidy up, each night. Be brief.",
    { name: "Tidy up", description: "Tidy up, each night.", triggers: [{ params: { time: "18:00" } }] },
  ],
])("without a model, %s", (text, draft) => {
  expect(draftRoutineHeuristically(text)).toMatchObject(draft);
});

const fallback = draftRoutineHeuristically("Look at the invoices that have come in");

// A description that only repeats the name gives way to the fallback's. The number 9 is no text,
// so the default time replaces it.
test.each([
  ['Here:\n```json\n{"name":"Invoices","description":"invoices"}\n```', { ...fallback, name: "Invoices" }],
  [
    'Sure! {"trigger":{"kind":"weekly","time":9,"weekday":5}} Done.',
    { triggers: [{ kind: "weekly", params: { time: "09:00", weekday: 5 } }] },
  ],
  ['{"trigger":{"kind":"minutes","interval":0}}', { triggers: [{ params: { interval: 1 } }] }],
  ['{"trigger":{"kind":"custom","cron":["*"]}}', { triggers: [{ cron: "*/30 * * * *" }] }],
])("the model's reply %s is made a draft", (reply, draft) => {
  expect(readDraft(reply, fallback)).toMatchObject(draft);
});

// The first reply has no braces, the second a name that isn't text.
test.each(["I can't.", '{"name": 5}'])("the reply %s holds no draft", (reply) => {
  expect(() => readDraft(reply, fallback)).toThrow();
});
