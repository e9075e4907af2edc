interface Sampling {
  temperature?: number;
  top_p?: number;
  deferSamplingToGateway?: boolean;
}

/** The sampling fields of a model's request; none where the hosted gateway chooses them itself. */
export function resolveSamplingParams(preset: Sampling | null | undefined): Sampling {
  if (preset?.deferSamplingToGateway === true) return { deferSamplingToGateway: true };
  const params: Sampling = {};
  if (preset?.temperature !== undefined) params.temperature = preset.temperature;
  if (preset?.top_p !== undefined) params.top_p = preset.top_p;
  return params;
}
