// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { ModelPreset } from "../../../contract";
import { quickerPreset } from "./activeModels";

/**
 * Leaving out the price gives a model whose price isn't known.
 */
const preset = (model: string, output_cpm?: number) => ({ model, output_cpm }) as ModelPreset;

// The last value says whether the helper is expected; a refused helper must give null, not the
// main model. In the third row the helper costs 0.4 against 10, so being cheaper isn't enough.
it.each<[string, ModelPreset, ModelPreset | null, boolean]>([
  ["a cheaper one", preset("claude-sonnet-4-6", 15), preset("claude-haiku-4-5", 5), true],
  ["not a dearer one", preset("claude-sonnet-4-6", 15), preset("claude-opus-4-6", 25), false],
  ["not one that is too weak", preset("gpt-5.1", 10), preset("gpt-5-nano", 0.4), false],
  ["not one without a known price", preset("gpt-5.1", 10), preset("own"), false],
  ["none", preset("gpt-5.1", 10), null, false],
])("talks on the helper model where it's worth it: %s", (_, main, helper, isTaken) =>
  expect(quickerPreset(main, helper)).toBe(isTaken ? helper : null),
);
