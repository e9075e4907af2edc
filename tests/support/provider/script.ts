/**
 * What the model does with one request, in this order:
 *
 *     provider.next("I'll look.", { call: "Read", input: { file_path: "a.ts" } });
 *     provider.next({ reasoning: "Hm." }, "Done.", { usage: { input: 1200, output: 8 } });
 *     provider.next({ refuse: 429, headers: { "retry-after": "2" } });
 *     provider.next("Half a sen", { breakOff: true });
 */
export type Part =
  | string
  | { reasoning: string }
  /** `input` as a text goes out as it stands, so that arguments can be broken; ids may repeat */
  | { call: string; input?: Record<string, unknown> | string; id?: string }
  /** milliseconds without a byte; as the first part the answer's head is late too */
  | { pause: number }
  /** no byte until the test lets it go on */
  | { until: Promise<unknown> }
  | { usage: Partial<Usage> }
  /** why the model stops; without it, the reason that fits what it did */
  | { stop: Stop; explanation?: string }
  /** an error inside the running stream */
  | { errorEvent: string; type?: string }
  /** closes the connection without an end */
  | { breakOff: true }
  /** never goes on, until the client gives up */
  | { silence: true }
  /** an error status in place of an answer */
  | {
      refuse: number;
      message?: string;
      type?: string;
      code?: string;
      headers?: Record<string, string>;
      /** more fields of the error */
      more?: object;
    };

/** The first two are told in each provider's own words; any other text goes out as it stands. */
export type Stop = "length" | "content_filter" | (string & {});

export interface Usage {
  /** with the cached ones */
  input: number;
  output: number;
  cached: number;
  cacheWritten?: number;
  /** among the output */
  reasoning?: number;
  /** dollars, as a gateway tells them */
  cost?: number;
}

/** A request as the provider saw it, in one form for all four protocols. */
export interface SeenRequest {
  protocol: "anthropic-messages" | "openai-responses" | "openai-chat-completions" | "google";
  /** the host that the request was meant for, also when it was redirected */
  host: string;
  path: string;
  headers: Record<string, string>;
  body: Record<string, unknown>;
  key: string;
  model: string;
  system: string;
  messages: SeenMessage[];
  /** names of the offered tools */
  tools: string[];
  /** among all requests, counted from 1 */
  number: number;
  /** the agent's turn that it belongs to */
  turn?: object;
  /** what the real provider would refuse; such a request gets a 400 */
  problems: string[];
  /** `Date.now()` with fractions: the request's last byte came, the first part went out, the answer ended */
  receivedAt: number;
  firstPartAt?: number;
  answeredAt?: number;
}

export interface SeenMessage {
  role: "user" | "assistant";
  text: string;
  /** the blocks that the text came in */
  texts: string[];
  reasoning: string;
  calls: { id: string; name: string; input: unknown }[];
  results: { id: string; text: string }[];
  /** media types */
  media: string[];
}

export type Script = Part[] | ((request: SeenRequest) => Part[]);
