import type { ModelPreset } from "../../contract";

type Sampling = Pick<ModelPreset, "temperature" | "top_p" | "deferSamplingToGateway">;

/** The sampling fields of a request. The hosted service chooses them itself. */
export function resolveSamplingParams(model: Sampling | null | undefined): Sampling {
  if (model?.deferSamplingToGateway === true) return { deferSamplingToGateway: true };
  return {
    ...(model?.temperature === undefined ? {} : { temperature: model.temperature }),
    ...(model?.top_p === undefined ? {} : { top_p: model.top_p }),
  };
}
