/*
 * Checks that flowchart labels with special characters are quoted, and that everything else passes
 * through unchanged.
 */
import { expect, it } from "vitest";
import { quoteDiagramLabels } from "./quoteDiagramLabels";

// Each row holds a line and its expected form below a flowchart header. The last four rows must
// stay as they are: a quoted label with arrow text, shapes with plain labels, a style line and a
// bracket that never closes.
it.each([
  ["A[Start (now)] --> B{Is it a, b?}", 'A["Start (now)"] --> B{"Is it a, b?"}'],
  ["A[(Users: all)] --> B((x: 1)) --> C([f(x)])", 'A[("Users: all")] --> B(("x: 1")) --> C(["f(x)"])'],
  ["A[(a) and (b)] --> B(f(x))", 'A["(a) and (b)"] --> B("f(x)")'],
  ['A[say "hi"] --> B[list[0]]', 'A["say #quot;hi#quot;"] --> B["list[0]"]'],
  ['A["Start (now)"] -->|f(a, b)| B[End]', 'A["Start (now)"] -->|f(a, b)| B[End]'],
  ["A[(Database)] --> B[/Input/] --> C{{Six}}", "A[(Database)] --> B[/Input/] --> C{{Six}}"],
  ["style A fill:rgb(1,2,3)", "style A fill:rgb(1,2,3)"],
  ["A[open (", "A[open ("],
])("prepares the line %s", (line, prepared) => {
  expect(quoteDiagramLabels(`flowchart TD\n  ${line}`)).toBe(`flowchart TD\n  ${prepared}`);
});

it("finds a flowchart behind its settings", () => {
  const settings = "---\ntitle: T\n---\n%% comment\n";
  expect(quoteDiagramLabels(`${settings}graph LR\nA[a: b]`)).toBe(`${settings}graph LR\nA["a: b"]`);
});

it("leaves other diagrams alone", () => {
  const diagram = "sequenceDiagram\n  A->>B: call(one, two)";
  expect(quoteDiagramLabels(diagram)).toBe(diagram);
});
