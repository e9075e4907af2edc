/** A tick that only tells that a model's stream is alive. */
export const isKeepAliveEvent = (event: { type?: string } | null | undefined): boolean =>
  event?.type === "keep-alive";
