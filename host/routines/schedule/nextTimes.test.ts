/*
 * Checks which times cron schedules yield around New York's clock changes, and that unusable
 * schedules yield an empty list instead of an error. It also checks that a cron turned into a
 * trigger row and back keeps its exact text.
 */
import { expect, test } from "vitest";
import { cronOfTrigger } from "../../../contract";
import { rowOfCron } from "../tools/routineArguments";
import { nextTimes } from "./nextTimes";

const inNewYork = (cron: string, after: string, count: number) =>
  nextTimes({ kind: "custom", cron, runAt: null, tz: "America/New_York" }, Date.parse(after), count).map(
    (time) => new Date(time).toISOString().slice(5, 16),
  );

// Expected times are in UTC. On 14 March the local clock has no 02:30, so the run comes at 07:00Z,
// which is 03:00 there; the next day's 02:30 is 06:30Z.
test.each([
  ["a time that the day skips", "30 2 * * *", "2027-03-14T05:00Z", ["03-14T07:00", "03-15T06:30"]],
  ["a time that the day repeats", "30 1 * * *", "2027-11-07T04:00Z", ["11-07T05:30", "11-08T06:30"]],
  ["the same, asked between its two times", "30 1 * * *", "2027-11-07T06:10Z", ["11-08T06:30"]],
  [
    "a step through the repeated hour",
    "*/30 * * * *",
    "2027-11-07T05:10Z",
    ["11-07T05:30", "11-07T06:00", "11-07T06:30"],
  ],
  [
    "a step that doesn't divide the hour",
    "*/45 * * * *",
    "2027-01-01T10:01Z",
    ["01-01T10:45", "01-01T11:00"],
  ],
])("%s", (_case, cron, after, times) => {
  expect(inNewYork(cron, after, times.length)).toEqual(times);
});

// `nextTimes` turns away the empty text and the one with colons before croner sees them; no year
// has a 30 February.
test.each(["", "0 0 30 2 *", "* * * * * *", "2030-01-01T09:00:00", "61 * * * *"])(
  '"%s" never fires',
  (cron) => {
    expect(inNewYork(cron, "2027-01-01T00:00Z", 1)).toEqual([]);
  },
);

test.each([
  ["*/5 * * * *", "minutes"],
  ["7 * * * *", "hourly"],
  ["0 9 * * *", "daily"],
  ["0 16 * * 5", "weekly"],
  ["*/90 * * * *", "custom"],
  ["0 9 1 * *", "custom"],
  ["0,30 9 * * *", "custom"],
])("an agent's cron %s is kept as %s, and says the same", (cron, kind) => {
  expect(rowOfCron(cron).kind).toBe(kind);
  expect(cronOfTrigger(rowOfCron(cron))).toBe(cron);
});
