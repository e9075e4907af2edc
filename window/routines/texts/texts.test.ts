import { afterAll, expect, test } from "vitest";
import {
  ANSWER_CUT,
  hostText,
  ROUTINE_FAILURE_MESSAGES as NOTES,
  type RoutineRun,
  type RoutineTrigger,
  WINDOW_TOO_SMALL,
} from "../../../contract";
import { formatDate, formatNumber, showLanguage } from "../../i18n";
import { formatCadence } from "./cadence";
import { modelPresetJsonLabel } from "./labels";
import { runNoteText } from "./runNotes";
import { formatRunTimes, formatTimeAgo, formatTimeUntil } from "./times";

test.each([
  ["Background window stopped responding mid-turn", NOTES.gotStuck],
  ["Request failed with status 401", NOTES.apiKeyRejected],
  ["429 Too Many Requests", NOTES.modelBusy],
  ["Error: 503", NOTES.serviceProblem],
  ["[api_error] It broke.", NOTES.serviceProblem],
  ["Provider finish_reason: error.", NOTES.serviceProblem],
  ["Read ECONNRESET.", NOTES.networkProblem],
  ["Getaddrinfo EAI_AGAIN models.example.", NOTES.networkProblem],
  ["Error 429 You exceeded your current quota.", NOTES.billingProblem],
  ["Error 429 (insufficient_quota) Add credit.", NOTES.billingProblem],
  ["error 5000 tokens", "Error 5000 tokens."],
  ["error: something odd", "Something odd."],
  ["ConfigError: missing field", NOTES.genericFailure],
  ["at run (file.ts:3:9", NOTES.genericFailure],
  ["Refused sk-abcdef1234567890", NOTES.genericFailure],
  ["Sent with password = swordfish", NOTES.genericFailure],
  [
    hostText("runFolderGone", { folder: "/work/dns-zones" }),
    "The folder /work/dns-zones isn't there any more.",
  ],
  [hostText("runBranchGone", { branch: "rate-limit" }), `The branch "rate-limit" isn't there any more.`],
  [
    `${WINDOW_TOO_SMALL}{"window":8000,"needed":9000,"fixed":900,"hasTools":true}.`,
    "This message is too long for the model: it would need about 9,000 tokens, and the model takes 8,000. Shorten the message, or choose a model with a larger context window.",
  ],
  [`${ANSWER_CUT}.`, "The model hit its output limit mid-response. Continue to resume."],
  ["  ", null],
])("the note %s reads %s", (note, text) => {
  expect(runNoteText(note)).toBe(text);
});

test.each([
  ["minutes", '{"interval":90}', "Every 59 minutes"],
  ["hourly", '{"minute":5}', "Every hour at :05"],
  ["daily", '{"time":"00:30"}', "Daily at 12:30 AM"],
  ["weekly", '{"time":"13:05","weekday":0}', "Weekly on Sunday at 1:05 PM"],
  ["weekly", "no JSON", "Weekly on Monday at 9:00 AM"],
])("a %s trigger with %s reads %s", (kind, params_json, text) => {
  expect(formatCadence({ kind, params_json } as RoutineTrigger)).toBe(text);
});

test.each([
  [44, "just now", "in 1 min"],
  [59 * 60 + 29, "59m ago", "in 59 min"],
  [59 * 60 + 31, "1h ago", "in 1h"],
  [24 * 3600, "1d ago", "in 1d"],
])("%i seconds are %s, or %s", (seconds, ago, until) => {
  expect([formatTimeAgo(0, seconds * 1000), formatTimeUntil(seconds * 1000, 0)]).toEqual([ago, until]);
});

test("the hours in which the host was off aren't told as a run's duration", () => {
  const run = { started_at: 0, finished_at: 8 * 3_600_000 } as RoutineRun;
  const times = (note: string) => formatRunTimes({ ...run, note }, 9 * 3_600_000);
  expect([times(NOTES.interruptedRestart), times(NOTES.gotStuck)]).toEqual(["9h ago", "9h ago · 8h 0m"]);
});

test.each([
  ['{"displayName":"Old One","model_id":"old"}', "Old One"],
  ['{"name":{"first":"Old"},"model_id":"old"}', "old"],
  ['{"model_id":"0b1c2d3e-0000-4000-8000-0123456789ab"}', null],
  ['{"model_id":{}}', null],
])("the model %s, which no provider lists, is called %s", (json, label) => {
  expect(modelPresetJsonLabel(json, [])).toBe(label);
});

afterAll(() => showLanguage("en"));

test.each([
  ["en", "Weekly on Monday at 1:05 PM", "12/27/2026", "12,345.5"],
  ["de", "Wöchentlich am Montag um 13:05", "27.12.2026", "12.345,5"],
  ["fr", "Chaque semaine le lundi à 13:05", "27/12/2026", "12\u202f345,5"],
  ["it", "Ogni settimana di lunedì alle 13:05", "27/12/2026", "12.345,5"],
  ["es", "Cada lunes a las 13:05", "27/12/2026", "12.345,5"],
  ["ja", "毎週月曜日 13:05", "2026/12/27", "12,345.5"],
] as const)(
  "in %s a routine's time, a date and a number are written as there",
  async (language, ...texts) => {
    await showLanguage(language);
    const trigger = { kind: "weekly", params_json: '{"time":"13:05","weekday":1}' } as RoutineTrigger;
    expect([formatCadence(trigger), formatDate(new Date(2026, 11, 27)), formatNumber(12_345.5)]).toEqual(
      texts,
    );
  },
);

test("why a run couldn't go on is told in the shown language, with what it names", async () => {
  await showLanguage("de");
  const question = hostText("actOnPage", { site: "https://bank.example" });
  expect(runNoteText(hostText("runHadToAsk", { question }))).toBe(
    "Die Ausführung musste nachfragen („Auf der Seite https://bank.example klicken und tippen“), und niemand war da, um zu antworten.",
  );
});

test.each([
  ["en", "The run got stuck and was stopped. The routine won't run again by itself."],
  ["ja", "実行が進まなくなったため停止しました。このルーティンが自動で再実行されることはありません。"],
] as const)("in %s the last run's note promises no further one", async (language, text) => {
  await showLanguage(language);
  expect(runNoteText(NOTES.gotStuck, true)).toBe(text);
  expect(runNoteText(NOTES.noModel, true)).toBe(runNoteText(NOTES.noModel));
});
