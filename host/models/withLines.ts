/**
 * Returns a copy of the response in which `change` was applied to each line of the text. Each line is passed on as soon
 * as it has arrived.
 */
export function withLines(response: Response, change: (line: string) => string): Response {
  if (!response.ok || !response.body) return response;
  let begun = "";
  const lines = new TransformStream<string, string>({
    transform(text, controller) {
      const whole = (begun + text).split("\n");
      begun = whole.pop() as string;
      if (whole.length) controller.enqueue(`${whole.map(change).join("\n")}\n`);
    },
    flush: (controller) => controller.enqueue(change(begun)),
  });
  const body = response.body.pipeThrough(new TextDecoderStream()).pipeThrough(lines);
  return new Response(body.pipeThrough(new TextEncoderStream()), response);
}
