/** Code as it stands, with line numbers: two pieces of text, however long it is. */
export function PlainCode({ code }: { code: string }) {
  const lineCount = code.split("\n").length;
  const digits = String(lineCount).length;
  const numbers = Array.from({ length: lineCount }, (_, line) => String(line + 1).padStart(digits));
  return (
    <div className="plain-code">
      <pre className="plain-code-numbers" aria-hidden="true">
        {numbers.join("\n")}
      </pre>
      <pre>{code}</pre>
    </div>
  );
}
