const CHUNK = 100;

/** Plain code with line numbers. When the code grows, only the last chunk of lines is laid out again. */
export function PlainCode({ code }: { code: string }) {
  const lines = code.split("\n");
  const digits = String(lines.length).length;
  const numbers = lines.map((_, line) => String(line + 1).padStart(digits));
  return (
    <div className="plain-code">
      <pre className="plain-code-numbers" aria-hidden="true">
        {inChunks(numbers)}
      </pre>
      <pre>{inChunks(lines)}</pre>
    </div>
  );
}

const inChunks = (lines: readonly string[]) =>
  Array.from({ length: Math.ceil(lines.length / CHUNK) }, (_, place) => {
    const end = (place + 1) * CHUNK;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: lines are only added at the end
      <span key={place}>{lines.slice(place * CHUNK, end).join("\n") + (end < lines.length ? "\n" : "")}</span>
    );
  });
