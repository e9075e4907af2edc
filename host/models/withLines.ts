/** Returns the response with each of its lines changed as it arrives. */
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
